import type { SentPrize } from '../../../contract/activities.ts'
import type { Activity } from '../../store/activities.ts'
import { credits, hourCard } from './draws.ts'

const fragments = (amount: number, probability: number): SentPrize => ({
  name: `桌宠碎片×${amount}`,
  type: 'fragment',
  amount,
  probability,
  icon: '🧩',
})

/** The client reads a machine's tier from its id. */
const machine = (tier: string, name: string, cost: number): Activity => ({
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
    title: `${name}娃娃机`,
  },
  prizes: [
    fragments(5, 0.3),
    fragments(10, 0.12),
    { ...fragments(30, 0.03), rarity: 'epic' },
    credits(cost / 2, 0.25),
    credits(cost * 2, 0.1),
    hourCard(cost / 10, 0.05),
    { name: '谢谢参与', type: 'none', probability: 0.15 },
  ],
})

export const clawMachines = [
  machine('low', '低级', 10),
  machine('mid', '中级', 20),
  machine('high', '高级', 30),
  machine('myth', '至臻', 50),
]
