/*
 * Searches the chat rows for a query without regard to case, walking back from the newest, so the
 * match limit leaves out the oldest.
 */
import { typedWords } from '../../conversation/chatkit/markup/markupRules.ts'
import { withSongTitle } from '../../conversation/chatkit/music/musicCard.ts'
import type { DisplayRow } from '../list/displayRows.ts'

const MOST_MATCHES = 40

/** The last rows that hold the query, newest first. */
export function searchRows(rows: DisplayRow[], query: string) {
  const wanted = query.trim().toLowerCase()
  const matches: { row: DisplayRow; text: string }[] = []
  for (const row of rows.toReversed()) {
    // An empty query would match any text, so it stops before the first row.
    if (!wanted || matches.length === MOST_MATCHES) break
    const words = row.hasSong ? withSongTitle(row.content) : row.content
    const text = row.source.role === 'user' ? typedWords(words) : words.replace(/<[^<>]*>/g, '').trim()
    if (text.toLowerCase().includes(wanted)) matches.push({ row, text })
  }
  return matches
}
