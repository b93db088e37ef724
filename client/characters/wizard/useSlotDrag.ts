import { ref } from 'vue'
import { useTimeout } from '../../kit/useTimeout.ts'

/** A finger that moves sooner than this scrolls the page. */
const HOLD_MS = 300
const STILL_PX = 10
const NONE = -1

/** Drags a slot to another place: by the browser's drag and drop with a mouse, after a short hold with a finger. */
export function useSlotDrag(move: (from: number, to: number) => void) {
  const dragged = ref(NONE)
  const hovered = ref(NONE)
  const hold = useTimeout()
  let finger: Touch | undefined

  function end() {
    hold.stop()
    finger = undefined
    dragged.value = NONE
    hovered.value = NONE
  }

  /** Without an index the slot was let go beside the others and stays where it is. */
  function dropOn(index = NONE) {
    if (dragged.value !== NONE && index !== NONE) move(dragged.value, index)
    end()
  }

  function followFinger(event: TouchEvent) {
    const [touch] = event.touches
    if (!finger || !touch) return
    if (dragged.value === NONE) {
      if (Math.hypot(touch.clientX - finger.clientX, touch.clientY - finger.clientY) > STILL_PX) end()
      return
    }
    if (event.cancelable) event.preventDefault()
    const under = document.elementFromPoint(touch.clientX, touch.clientY)?.closest<HTMLElement>('[data-slot]')
    hovered.value = Number(under?.dataset.slot ?? NONE)
  }

  /** For the tile at `index`, which also carries that index as `data-slot`. */
  const listenersOf = (index: number, isFilled: boolean) => ({
    dragstart(event: DragEvent) {
      if (finger) return event.preventDefault() // Some phones start a drag of their own after a long press
      dragged.value = index
      if (event.dataTransfer) event.dataTransfer.effectAllowed = 'move'
    },
    dragover() {
      hovered.value = index
    },
    dragleave() {
      hovered.value = NONE
    },
    dragend: end,
    touchstart({ touches }: TouchEvent) {
      if (!isFilled) return
      finger = touches[0]
      hold.start(HOLD_MS, () => {
        dragged.value = index
      })
    },
    touchmove: followFinger,
    touchend: () => dropOn(hovered.value),
    touchcancel: end,
  })

  return { dragged, hovered, isDragging: () => dragged.value !== NONE, listenersOf, dropOn }
}
