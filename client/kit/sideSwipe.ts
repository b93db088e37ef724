type SwipeSide = 'left' | 'right'

const LEAST_PX = 48

/**
 * Tells a sideways swipe from a scroll: far enough, and clearly more sideways than up or down. The side is the one the
 * finger moved to.
 */
function swipeSide(dx: number, dy: number, least = LEAST_PX): SwipeSide | undefined {
  if (Math.abs(dx) < least || Math.abs(dx) < Math.abs(dy) * 1.5) return undefined
  return dx < 0 ? 'left' : 'right'
}

/** Handlers to bind on an element with `v-on`: calls `swiped` once for each sideways swipe. */
export function sideSwipe(swiped: (side: SwipeSide) => void, least = LEAST_PX) {
  let start: { x: number; y: number } | undefined
  return {
    touchstart({ touches }: TouchEvent) {
      const [touch] = touches
      start = touches.length === 1 && touch ? { x: touch.clientX, y: touch.clientY } : undefined
    },
    touchend({ changedTouches }: TouchEvent) {
      const [touch] = changedTouches
      if (!start || !touch) return
      const side = swipeSide(touch.clientX - start.x, touch.clientY - start.y, least)
      start = undefined
      if (side) swiped(side)
    },
    touchcancel() {
      start = undefined
    },
  }
}
