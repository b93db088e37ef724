import { type HistoryLine, SENT_HISTORY } from '../../../contract/chat/privateChat.ts'
import type { Line } from '../../writer/scene.ts'

/** The stored lines from before a request's history, which is too short for the higher context tiers. */
function linesBefore(history: HistoryLine[], stored: Line[]): Line[] {
  // Replies are cut differently on the two sides, so the overlap is counted in the user's messages
  const sent = history.filter(({ role }) => role === 'user').length
  const places = stored.flatMap(({ role }, place) => (role === 'user' ? place : []))
  const firstSent = sent ? (places.at(-sent) ?? 0) : stored.length
  const leadingReplies = history.findIndex(({ role }) => role === 'user')
  const earlier = stored.slice(0, firstSent)
  return leadingReplies === 0
    ? earlier
    : earlier.slice(0, earlier.findLastIndex(({ role }) => role === 'user') + 1)
}

/**
 * The conversation before a turn. The request's history decides, since only the client knows what was deleted or added
 * on the screen; the stored lines give it its times and what lies further back. What another device has removed is still
 * on this one's screen.
 */
export function earlierLines(
  sent: HistoryLine[],
  stored: Line[],
  now: number,
  isRemoved = (_id: number) => false,
): Line[] {
  const history = sent.filter(({ id }) => id === undefined || !isRemoved(id))
  let at = now
  const timed = history.toReversed().map(({ role, content }): Line => {
    const known = stored.findLast(
      (line) =>
        line.role === role && line.at <= at && (content ? line.content.includes(content) : !line.content),
    )
    at = known?.at ?? at
    // The stored line also carries its pictures and stickers
    return known?.content === content ? known : { role, content, at }
  })
  const before = sent.length < SENT_HISTORY ? [] : linesBefore(history, stored)
  return [...before, ...timed.reverse()]
}
