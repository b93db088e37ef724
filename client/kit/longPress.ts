import type { Directive } from 'vue'

const HOLD_MS = 450
const STILL_PX = 10

type Pressed = ((event: PointerEvent) => void) | undefined

const pressed = new WeakMap<HTMLElement, Pressed>()
const endings = new WeakMap<HTMLElement, () => void>()

/**
 * `v-long-press="open"`: calls `open` after the finger rested, or at a right click; the tap that would follow is
 * swallowed. Moving the finger away or scrolling ends it. Without a function the browser's own long press stays.
 */
export const vLongPress: Directive<HTMLElement, Pressed> = {
  mounted(element, binding) {
    let timer: ReturnType<typeof setTimeout> | undefined
    let start = { x: 0, y: 0 }
    let fired = false
    pressed.set(element, binding.value)

    const stop = () => clearTimeout(timer)
    const down = (event: PointerEvent) => {
      fired = false
      if (event.button !== 0 || !pressed.get(element)) return
      start = { x: event.clientX, y: event.clientY }
      stop()
      timer = setTimeout(() => {
        fired = true
        pressed.get(element)?.(event)
      }, HOLD_MS)
    }
    const move = (event: PointerEvent) => {
      if (Math.hypot(event.clientX - start.x, event.clientY - start.y) > STILL_PX) stop()
    }
    const swallow = (event: Event) => {
      if (!fired) return
      fired = false
      event.preventDefault()
      event.stopPropagation()
    }
    const menu = (event: PointerEvent) => {
      const open = pressed.get(element)
      if (!open) return
      event.preventDefault() // The browser's own menu opens on the same gesture
      if (event.pointerType === 'mouse') open(event)
    }

    element.addEventListener('pointerdown', down)
    element.addEventListener('pointermove', move)
    for (const end of ['pointerup', 'pointercancel', 'pointerleave']) element.addEventListener(end, stop)
    element.addEventListener('click', swallow, true)
    element.addEventListener('contextmenu', menu)
    endings.set(element, stop)
  },
  updated(element, binding) {
    pressed.set(element, binding.value)
  },
  beforeUnmount(element) {
    endings.get(element)?.()
  },
}
