import { clamp } from '../../../kit/numbers.ts'

const GLIDE_MS = 350
/** A longer way is jumped up to this many heights of the list before its end. */
const LONGEST_WAY = 2

const middleOf = (element: Element) => {
  const { top, height } = element.getBoundingClientRect()
  return top + height / 2
}

/** How far a row lies below the middle of its list. */
export const offsetOf = (row: Element, list: Element) => middleOf(row) - middleOf(list)

/**
 * What each frame of a smooth scroll does that brings `row` to the middle from `distance` pixels away; false after the
 * last one. The browser's own smooth scroll would end as soon as rows are drawn or pictures load on the way.
 */
export function glideSteps(row: Element, list: Element, distance: number) {
  const longest = LONGEST_WAY * list.clientHeight
  const way = clamp(distance, -longest, longest)
  const start = performance.now()
  return () => {
    const left = 1 - clamp((performance.now() - start) / GLIDE_MS)
    if (!row.isConnected) return false
    list.scrollTop += offsetOf(row, list) - way * left ** 3
    return left > 0
  }
}
