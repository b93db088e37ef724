import { clamp } from '../../../kit/numbers.ts'

const GLIDE_MS = 350
/** The longest animated distance, in list heights; anything beyond it is jumped. */
const LONGEST_WAY = 2

const middleOf = (element: Element) => {
  const { top, height } = element.getBoundingClientRect()
  return top + height / 2
}

/** How far a row lies below the middle of its list. */
export const offsetOf = (row: Element, list: Element) => middleOf(row) - middleOf(list)

/**
 * Returns the per-frame step of a smooth scroll that centres `row` from `distance` pixels away; the step returns false
 * when done. The browser's own smooth scroll would stop as soon as rows render or pictures load on the way.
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
