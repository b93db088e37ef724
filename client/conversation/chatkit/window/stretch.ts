/** The part of a long list that is drawn, from one place up to another. */
export interface Stretch {
  from: number
  to: number
}

/** Rows that come in at one end, and rows that are kept before the far end is let go. */
const PAGE = 40
const KEPT = 120
/** Rows that a chat opens with. Where they don't fill the view, a page more is drawn. */
const FIRST = 20

export const lastStretch = (total: number): Stretch => ({ from: Math.max(0, total - FIRST), to: total })

export function olderStretch({ from, to }: Stretch): Stretch {
  const start = Math.max(0, from - PAGE)
  return { from: start, to: Math.min(to, start + KEPT) }
}

export function newerStretch({ from, to }: Stretch, total: number): Stretch {
  const end = Math.min(total, to + PAGE)
  return { from: Math.max(from, end - KEPT), to: end }
}

/** What was drawn before the list changed. */
export interface Drawn<Key> {
  keys: Key[]
  from: number
  /** The list's last row was among them. */
  hasLast: boolean
}

/**
 * The stretch after any change of the list, found by the rows that were drawn and are still there. A reader at the end goes
 * along with new rows, and rows far above are let go.
 */
export function followedStretch<Key>(drawn: Drawn<Key>, keys: Key[], isAtEnd: boolean): Stretch {
  const total = keys.length
  const known = new Set(drawn.keys)
  const first = keys.findIndex((key) => known.has(key))
  if (first < 0) return lastStretch(total)
  const end = keys.findLastIndex((key) => known.has(key)) + 1
  const to = !drawn.hasLast ? end : isAtEnd ? total : Math.min(total, end + PAGE)
  // Rows that came in front of the very first one are what the reader is waiting for
  const start = Math.max(0, Math.min(drawn.from === 0 ? first - PAGE : first, to - (isAtEnd ? FIRST : PAGE)))
  return isAtEnd && to === total
    ? { from: Math.max(start, to - KEPT), to }
    : { from: start, to: Math.min(to, start + KEPT + PAGE) }
}
