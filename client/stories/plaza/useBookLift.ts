/*
 * Tells a tap on a book from a slide along the shelf. The listeners of all books share one press,
 * so a slide keeps the book lifted on which it began. `hasMoved` outlives the release, because the
 * browser sends `click` after `pointerup`, and `click` has to know whether to open the book.
 */
import { type Ref, ref } from 'vue'
import { useTimeout } from '../../kit/useTimeout.ts'
import type { ShelfBook } from './shelfBook.ts'

const SLIDE_PX = 9
const DROP_AFTER_MS = 180
const RECENT_MOVE_MS = 520

/** A book lifts while a finger slides over it, and a slide never opens it. */
export function useBookLift(isTaking: Readonly<Ref<boolean>>, open: (book: ShelfBook) => void) {
  const liftedId = ref('')
  const dropTimer = useTimeout()
  let press: { id: string; x: number; y: number } | undefined
  let hasMoved = false
  let movedAt = 0

  function drop() {
    liftedId.value = ''
  }

  function release() {
    press = undefined
    dropTimer.start(DROP_AFTER_MS, drop)
  }

  /** For `v-on` of a book. */
  const listenersOf = (book: ShelfBook) => ({
    pointerdown({ clientX, clientY }: PointerEvent) {
      if (isTaking.value) return
      press = { id: book.id, x: clientX, y: clientY }
      hasMoved = false
      dropTimer.stop()
    },
    pointermove({ clientX, clientY }: PointerEvent) {
      // The larger of the two distances counts: 9 px is still a tap, 10 px a slide.
      if (!press || Math.max(Math.abs(clientX - press.x), Math.abs(clientY - press.y)) <= SLIDE_PX) return
      if (!hasMoved) liftedId.value = press.id
      hasMoved = true
      movedAt = Date.now()
    },
    pointerup: release,
    pointercancel: release,
    pointerleave: release,
    // A native drag would cancel the pointer events in the middle of a slide.
    dragstart: (event: Event) => event.preventDefault(),
    click() {
      const wasSlide = hasMoved
      hasMoved = false
      press = undefined
      drop()
      if (!wasSlide && !isTaking.value) open(book)
    },
  })

  function railScrolled() {
    // Scrolling may go on after the finger is lifted, so a slide counts for another 520 ms.
    if (hasMoved || Date.now() - movedAt < RECENT_MOVE_MS) drop()
  }

  return { liftedId, listenersOf, railScrolled, drop }
}
