import type { Directive } from 'vue'

const HOLD_MS = 450
const STILL_PX = 10

const endings = new WeakMap<HTMLElement, () => void>()

/**
 * `v-long-press="open"`: calls `open` after the finger rested; the tap that would follow is swallowed. Moving the finger
 * away or scrolling ends it.
 */
export const vLongPress: Directive<HTMLElement, (event: PointerEvent) => void> = {
  mounted(element, binding) {
    let timer: ReturnType<typeof setTimeout> | undefined
    let start = { x: 0, y: 0 }
    let fired = false

    const stop = () => clearTimeout(timer)
    const down = (event: PointerEvent) => {
      if (event.button !== 0) return
      fired = false
      start = { x: event.clientX, y: event.clientY }
      stop()
      timer = setTimeout(() => {
        fired = true
        binding.value(event)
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
    const noMenu = (event: Event) => event.preventDefault() // The browser's own menu opens on the same gesture

    element.addEventListener('pointerdown', down)
    element.addEventListener('pointermove', move)
    for (const end of ['pointerup', 'pointercancel', 'pointerleave']) element.addEventListener(end, stop)
    element.addEventListener('click', swallow, true)
    element.addEventListener('contextmenu', noMenu)
    endings.set(element, stop)
  },
  beforeUnmount(element) {
    endings.get(element)?.()
  },
}
