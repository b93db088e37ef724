/*
 * Formats an entry of the listening history as a title, a time and a short list of songs.
 */
import { formatTime } from '../../../kit/time.ts'
import type { MusicHistoryEntry } from '../musicHistory.ts'

const NAMED_SONGS = 3

/**
 * A count of 0 falls back to the number of songs in the entry.
 */
export const historyTitle = ({ charName, count, songs }: MusicHistoryEntry) =>
  `${charName} · ${count || songs.length} 首`

export const historyTime = ({ ts, done }: MusicHistoryEntry) =>
  formatTime(ts, 'M月D日 HH:mm') + (done ? '' : ' · 进行中')

export function historySummary({ playedTitles, songs }: MusicHistoryEntry) {
  const titles = playedTitles.length > 0 ? playedTitles : songs.map(({ title }) => title)
  // The ellipsis depends on all titles, blank ones included: five titles show at most three and
  // the ellipsis.
  return titles.slice(0, NAMED_SONGS).filter(Boolean).join(' · ') + (titles.length > NAMED_SONGS ? ' …' : '')
}
