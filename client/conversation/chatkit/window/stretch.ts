/** The index range of a long list that is rendered. */
export interface Stretch {
  from: number
  to: number
}

/** How many rows are added at a time, and how many are kept before rows at the far end are dropped. */
const PAGE = 40
const KEPT = 120
/** Rows rendered when a chat opens. If they don't fill the view, another page is added. */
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
 * The range to render after the list has changed, anchored on the rendered rows that still exist. When the view is at
 * the end it follows new rows, and rows far above are dropped.
 */
export function followedStretch<Key>(drawn: Drawn<Key>, keys: Key[], isAtEnd: boolean): Stretch {
  const total = keys.length
  const known = new Set(drawn.keys)
  const first = keys.findIndex((key) => known.has(key))
  if (first < 0) return lastStretch(total)
  const end = keys.findLastIndex((key) => known.has(key)) + 1
  const to = !drawn.hasLast ? end : isAtEnd ? total : Math.min(total, end + PAGE)
  // Rows added before the first one are the older messages that the user scrolled up for
  const start = Math.max(0, Math.min(drawn.from === 0 ? first - PAGE : first, to - (isAtEnd ? FIRST : PAGE)))
  return isAtEnd && to === total
    ? { from: Math.max(start, to - KEPT), to }
    : { from: start, to: Math.min(to, start + KEPT + PAGE) }
}
