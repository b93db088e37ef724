import { listOf, numberOf, optionalNumber, recordOf, textOf } from '../../../contract/fields.ts'
import { DAY_MS } from '../../kit/time.ts'
import { loadQuietly } from '../creditsRequest.ts'

export const WEEK_MS = 7 * DAY_MS
const PAGE_LINES = 100

/** A line of the detailed ledger or of the older log. */
export interface LedgerEntry {
  category: string
  /** The older log's kind of entry. */
  type: string
  role: string
  description: string
  amount: number
  balance?: number
  time: string
  /** Epoch milliseconds; 0 when the time can't be read. */
  at: number
}

export const entriesOf = (log: unknown) =>
  listOf(log, (line): LedgerEntry => {
    const fields = recordOf(line)
    const time = textOf(fields.ts || fields.created_at || fields.time)
    return {
      category: textOf(fields.category) || 'other',
      type: textOf(fields.type),
      role: textOf(fields.role),
      description: textOf(fields.raw || fields.description || fields.desc),
      amount: numberOf(fields.amount, 0),
      balance: optionalNumber(fields.balance),
      time,
      at: new Date(time.includes('T') ? time : time.replace(' ', 'T')).getTime() || 0,
    }
  })

/** The newest page, and further ones until all lines since `moment` are there. Undefined when a page fails. */
export async function fetchLedger(moment: number): Promise<LedgerEntry[] | undefined> {
  const entries: LedgerEntry[] = []
  for (let page = 1; ; page++) {
    const { log } = await loadQuietly(`/api/user/credits/ledger?page=${page}&limit=${PAGE_LINES}`)
    if (!Array.isArray(log)) return
    entries.push(...entriesOf(log))
    if (log.length < PAGE_LINES || (entries.at(-1)?.at ?? 0) < moment) return entries
  }
}

/** Rounded to the hundredths in which credits count. */
export function changeSince(entries: LedgerEntry[], moment: number) {
  const sum = entries.reduce((total, { at, amount }) => (at >= moment ? total + amount : total), 0)
  return Math.round(sum * 100) / 100 || 0
}

export function spentSince(entries: LedgerEntry[], moment: number) {
  const charges = entries.filter(({ amount }) => amount < 0)
  return Math.abs(changeSince(charges, moment))
}
