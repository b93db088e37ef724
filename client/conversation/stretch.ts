/** The part of a long list that is drawn, from one place up to another. */
export interface Stretch {
  from: number
  to: number
}

/** Rows that come in at one end, and rows that are kept before the far end is let go. */
const PAGE = 40
const KEPT = 120

/** The last rows: enough for a screen of short ones. */
export const lastStretch = (total: number): Stretch => ({ from: Math.max(0, total - PAGE), to: total })

export function olderStretch({ from, to }: Stretch): Stretch {
  const start = Math.max(0, from - PAGE)
  return { from: start, to: Math.min(to, start + KEPT) }
}

export function newerStretch({ from, to }: Stretch, total: number): Stretch {
  const end = Math.min(total, to + PAGE)
  return { from: Math.max(from, end - KEPT), to: end }
}

/** After rows were added behind. A reader at the end goes along, and rows far above are let go. */
export function followedStretch(
  { from, to }: Stretch,
  before: number,
  total: number,
  isAtEnd: boolean,
): Stretch {
  if (to < before) return { from, to }
  return { from: isAtEnd ? Math.max(from, total - KEPT) : from, to: total }
}
