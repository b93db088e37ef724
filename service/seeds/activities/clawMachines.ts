/*
 * Builds the claw machines, which differ in tier, name, cost and theme but share one prize list.
 * `machine` scales the credits and chat hours with the cost and leaves the fragments alike, then
 * `insideToy` dresses each prize as a toy.
 */
import type { SentPrize } from '../../../contract/play/activities.ts'
import type { Activity } from '../../store/activities/activities.ts'
import { type ClawToy, clawToys, toyPicture } from './clawToys.ts'
import { credits, hourCard } from './draws.ts'

const fragments = (amount: number, probability: number): SentPrize => ({
  name: `碎片×${amount}`,
  type: 'fragment',
  amount,
  probability,
})

/** The machine calls a toy by the first four characters of the prize's name, so the toy comes first. */
function insideToy(toy: ClawToy, prize: SentPrize): SentPrize {
  // The toy's fields come after the spread, so its icon replaces the ticket of an hour card, while
  // rarity and description stay.
  const { name, icon, color } = clawToys[toy]
  return { ...prize, name: `${name} · ${prize.name}`, icon, color, image: toyPicture(toy) }
}

/** The client reads a machine's tier from its id. */
const machine = (tier: string, name: string, cost: number, theme: string): Activity => ({
  id: `claw-${tier}`,
  type: 'claw',
  status: 'published',
  title: `${name}娃娃机`,
  description: '集齐 100 个碎片，解锁下一只桌宠。',
  config: {
    mode: 'target',
    cost,
    max_spins: 0,
    guarantee: 5,
    show_probability: true,
    theme,
    title: `${name}娃娃机`,
  },
  prizes: [
    insideToy('bear', fragments(3, 0.25)),
    insideToy('chick', fragments(5, 0.2)),
    insideToy('penguin', fragments(10, 0.1)),
    insideToy('unicorn', { ...fragments(30, 0.02), rarity: 'epic' }),
    insideToy('frog', credits(cost / 2, 0.3)),
    insideToy('whale', credits(cost * 2, 0.1)),
    insideToy('dino', hourCard(cost / 10, 0.03)),
  ],
})

/**
 * Costs are multiples of ten to keep the prizes whole: at 30, the frog holds 15 credits, the whale
 * 60 and the dino 3 hours.
 */
export const clawMachines = [
  machine('low', '低级', 10, 'pink'),
  machine('mid', '中级', 20, 'blue'),
  machine('high', '高级', 30, 'green'),
  machine('myth', '至臻', 50, 'gold'),
]
