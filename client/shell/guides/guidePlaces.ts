import { clamp } from '../../kit/numbers.ts'

interface Box {
  left: number
  top: number
  width: number
  height: number
}

const RING_GAP = 5
const BUBBLE_GAP = 16
const EDGE = 12
/** The room that a bubble is taken to need. */
const BUBBLE_HEIGHT = 200

export const ringAround = ({ left, top, width, height }: Box): Box => ({
  left: left - RING_GAP,
  top: top - RING_GAP,
  width: width + 2 * RING_GAP,
  height: height + 2 * RING_GAP,
})

/** Below the element, else above it, else in the middle; in the middle too while the element isn't measured. */
export function bubblePlace(target: Box | undefined, screen: { width: number; height: number }) {
  const width = Math.min(screen.width - 32, 320)
  const middle = clamp(screen.height / 2 - BUBBLE_HEIGHT / 2, EDGE, screen.height - 210)
  if (!target) return { width, left: (screen.width - width) / 2, top: middle }

  const left = clamp(target.left, EDGE, screen.width - width - EDGE)
  const below = target.top + target.height + BUBBLE_GAP
  const above = target.top - BUBBLE_GAP
  if (below + BUBBLE_HEIGHT <= screen.height) return { width, left, top: below }
  if (above - BUBBLE_HEIGHT >= 0) return { width, left, bottom: screen.height - above }
  return { width, left, top: middle }
}
