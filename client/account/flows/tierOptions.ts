import { tierCatalogue } from '../../../contract/chat/contextTiers.ts'
import { numberOf, recordOf } from '../../../contract/fields.ts'

interface ContextTierOption {
  id: string
  name: string
  rounds: number
  /** Credits a round. */
  price: number
}

const names = new Map([
  ['free', '基础档'],
  ['standard', '进阶档'],
  ['advanced', '高级档'],
  ['pro', '专业档'],
])

export const tierName = (id: string) => names.get(id) ?? id

/** The service's tiers, the known ones first unless `keepsOrder`; the built-in ones when it names none. */
export function tierOptionsOf(tiers: unknown, keepsOrder = false): ContextTierOption[] {
  const catalogue = recordOf(Object.keys(recordOf(tiers)).length > 0 ? tiers : tierCatalogue)
  const ids = new Set(
    [...(keepsOrder ? [] : names.keys()), ...Object.keys(catalogue)].filter((id) => id in catalogue),
  )
  return [...ids].map((id) => {
    const { rounds, price } = recordOf(catalogue[id])
    return { id, name: tierName(id), rounds: numberOf(rounds, 0), price: numberOf(price, 0) }
  })
}
