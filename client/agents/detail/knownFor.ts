/*
 * Dates the first meeting with an agent and words the time since then.
 */
import { listOf, optionalText, recordOf } from '../../../contract/fields.ts'
import { DAY_MS } from '../../kit/time.ts'

export function knownForText(knownSince: string | undefined, now: number) {
  if (!knownSince) return '刚认识'
  const days = Math.floor((now - new Date(knownSince).getTime()) / DAY_MS)
  // An unreadable date gives NaN, which becomes 1 just as 0 does; a future date is raised to 1.
  return `认识${Math.max(1, days || 1)}天`
}

/** The earliest time in a relationship's history, else now. */
export const firstMeeting = (history: unknown, now: number) =>
  listOf(history, (entry) => optionalText(recordOf(entry).ts)).sort()[0] ?? new Date(now).toISOString()
