// The numbers of the life game: attributes, decisions, ageing and the final score.
import { type LifeAttribute, lifeAttributes, MAX_TALENTS } from '../../../contract/play/textGames.ts'
import { clamp } from '../../numbers.ts'
import { type Aspect, type Crossroads, type LifeOption, talents } from '../../seeds/textGames/lives.ts'
import { entryOf, illegalMove, type Move } from './game.ts'

export const MAX_AGE = 100
export const WINNING_SCORE = 60
const OLD_AGE = 45

/** `bar`: what an attribute plus a roll of 0 to 10 must reach. `harm`: the health that a failure costs. */
export const difficulties = [
  { id: 'easy', name: '轻松', bar: 7, harm: 8, extraScore: 0 },
  { id: 'normal', name: '普通', bar: 9, harm: 12, extraScore: 5 },
  { id: 'hard', name: '困难', bar: 11, harm: 16, extraScore: 10 },
  { id: 'hell', name: '地狱', bar: 13, harm: 24, extraScore: 15 },
]

export interface Life {
  mode: string
  difficulty: string
  world: string
  role: string
  age: number
  hp: number
  stats: Record<LifeAttribute, number>
  aspects: Record<Aspect | 'regret', number>
  pool: number
  /** The ids of the talents on offer. */
  offered: string[]
  /** The open decision; undefined until the starting form is in. */
  crossroads?: Crossroads
  decided: { text: string; weight: number }[]
}

const percent = (value: number) => clamp(Math.round(value), 0, 100)

export function applyForm(life: Life, { alloc = {}, talent_ids = [] }: Move) {
  const added = lifeAttributes.reduce((sum, key) => sum + (alloc[key] ?? 0), 0)
  if (added > life.pool) throw illegalMove('分配的点数超出了上限')
  const picked = new Set(talent_ids)
  if (picked.size > MAX_TALENTS) throw illegalMove(`最多挑 ${MAX_TALENTS} 个天赋`)
  if (talent_ids.some((id) => !life.offered.includes(id))) throw illegalMove('没有这个天赋')
  for (const key of lifeAttributes) life.stats[key] += alloc[key] ?? 0
  for (const id of picked) {
    const { attribute, points } = entryOf(talents, id)
    life.stats[attribute] += points
  }
}

/** Without an option the user lets things take their course: no risk, a little peace, a little regret. */
export function decide(life: Life, option: LifeOption | undefined, random: () => number) {
  const { aspects, stats } = life
  if (!option) {
    aspects.happy += 3
    aspects.regret += 6
    return 'passed'
  }
  const { bar, harm } = entryOf(difficulties, life.difficulty)
  if (stats[option.attribute] + stats.luck / 4 + random() * 10 >= bar) {
    aspects[option.aspect] += 18
    stats[option.attribute] += 1
    return 'succeeded'
  }
  aspects[option.aspect] += 3
  aspects.regret += 10
  life.hp = Math.max(0, life.hp - harm)
  return 'failed'
}

export function growOlder(life: Life, age: number) {
  life.age = age
  if (age > OLD_AGE) life.hp = Math.max(0, life.hp - Math.max(2, 12 - life.stats.constitution))
}

/** How old somebody gets who has lived through the last decision. */
export const finalAge = ({ age, hp, stats }: Life) =>
  Math.min(MAX_AGE, age + stats.constitution + Math.round(hp / 8))

export function scoreOf({ aspects, hp, difficulty }: Life) {
  const five = {
    happy: percent(aspects.happy),
    health: percent(hp),
    achieve: percent(aspects.achieve),
    relation: percent(aspects.relation),
    regret: percent(aspects.regret),
  }
  const average = (five.happy + five.health + five.achieve + five.relation) / 4
  return { five, score: percent(average - five.regret / 4 + entryOf(difficulties, difficulty).extraScore) }
}
