export type Direction = 'up' | 'down' | 'left' | 'right'

export const steps: Record<Direction, { x: number; y: number }> = {
  up: { x: 0, y: -1 },
  down: { x: 0, y: 1 },
  left: { x: -1, y: 0 },
  right: { x: 1, y: 0 },
}

export const directionOfKey: Partial<Record<string, Direction>> = {
  ArrowUp: 'up',
  ArrowDown: 'down',
  ArrowLeft: 'left',
  ArrowRight: 'right',
  w: 'up',
  s: 'down',
  a: 'left',
  d: 'right',
}

/** The longer axis decides; undefined for a movement shorter than `least` pixels on both. */
export function swipeDirection(dx: number, dy: number, least: number): Direction | undefined {
  if (Math.max(Math.abs(dx), Math.abs(dy)) < least) return undefined
  if (Math.abs(dx) > Math.abs(dy)) return dx > 0 ? 'right' : 'left'
  return dy > 0 ? 'down' : 'up'
}

/** Without this the browser takes a swipe for a fling, and the next tap only stops that instead of reaching its button. */
export const preventScrolling = (area: HTMLElement) =>
  area.addEventListener('touchmove', (event) => event.preventDefault(), { passive: false })

/** Reports how far the first finger or the mouse went between a press on `area` and its release anywhere. */
export function onDrag(area: HTMLElement, end: (dx: number, dy: number, press: PointerEvent) => void) {
  let press: PointerEvent | undefined
  preventScrolling(area)
  area.addEventListener('pointerdown', (event) => {
    if (event.isPrimary && event.button === 0) press = event
  })
  addEventListener('pointerup', ({ pointerId, clientX, clientY }) => {
    if (pointerId !== press?.pointerId) return
    const from = press
    press = undefined
    end(clientX - from.clientX, clientY - from.clientY, from)
  })
  addEventListener('pointercancel', () => {
    press = undefined
  })
}
