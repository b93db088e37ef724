import { tierCatalogue } from '../../../../contract/chat/contextTiers.ts'
import { recordOf } from '../../../../contract/fields.ts'

/** How many turns of a conversation the AI remembers, and the credits that a turn costs. */
interface ContextTier {
  id: string
  name: string
  rounds: number
  price: number
}

interface ContextTiers {
  tiers: ContextTier[]
  /** The tier of a character; the default one for all that have none of their own. */
  tierOf: (slug: string) => ContextTier | undefined
}

const names: Record<string, string> = {
  free: '基础档',
  standard: '进阶档',
  advanced: '高级档',
  pro: '专业档',
}

/** The service's tiers, in its order; the built-in ones when it names none. */
export function contextTiersOf(answer: unknown): ContextTiers {
  const { default: usual, current, tiers } = recordOf(answer)
  const table = Object.keys(recordOf(tiers)).length ? recordOf(tiers) : tierCatalogue
  const list = Object.entries(table).map(([id, tier]) => {
    const { rounds, price } = recordOf(tier)
    return { id, name: names[id] ?? id, rounds: Number(rounds) || 0, price: Number(price) || 0 }
  })
  const { _default, ...own } = recordOf(current)
  return {
    tiers: list,
    tierOf: (slug) => list.find(({ id }) => id === (own[slug] || usual || 'free')) ?? list[0],
  }
}
