/*
 * Composing lasts while the input has the focus or a keyboard covers part of the viewport.
 * Viewport events run `measure`, which tells an opening or closing keyboard by the lost height,
 * and a timer looks for one that left silently; both end in `endIfKeyboardIsGone`. The caller has
 * to report focus and blur, and disposal of the scope removes the listeners.
 */
import { computed, nextTick, onScopeDispose, ref } from 'vue'
import { useEvery } from '../../kit/useEvery.ts'
import { useTimeout } from '../../kit/useTimeout.ts'

const WATCHDOG_MS = 300
/** A keyboard has come up by then, if it comes at all. */
const KEYBOARD_DUE_MS = 600
const SETTLED_MS = 160
const SMALLEST_KEYBOARD_PX = 110

/** Whether the user is typing. Some web views close their keyboard without an event, hence the watchdog. */
export function useComposing(scrollToEnd: () => void, blurInput: () => void) {
  const viewport = window.visualViewport
  const isFocused = ref(false)
  const isKeyboardOpen = ref(false)
  const isComposing = computed(() => isFocused.value || isKeyboardOpen.value)
  const settled = useTimeout()
  let baseHeight = innerHeight
  let focusedAt = 0
  let hadKeyboard = false

  function endIfKeyboardIsGone() {
    // Soon after the focus a keyboard may still be on its way. Later, with a base height of 800, a
    // viewport below 720 counts as still covered.
    if (Date.now() - focusedAt < KEYBOARD_DUE_MS || (viewport?.height ?? innerHeight) < baseHeight * 0.9)
      return
    isFocused.value = false
    isKeyboardOpen.value = false
    // With a hardware keyboard the user is still typing
    if (hadKeyboard) blurInput()
    hadKeyboard = false
  }

  function measure() {
    if (!viewport) return
    const isOpen = baseHeight - viewport.height - viewport.offsetTop > SMALLEST_KEYBOARD_PX
    if (isOpen) settled.start(SETTLED_MS, scrollToEnd)
    if (isOpen === isKeyboardOpen.value) return
    isKeyboardOpen.value = isOpen
    if (!isOpen) return endIfKeyboardIsGone()
    hadKeyboard = true
    void nextTick(scrollToEnd)
  }

  useEvery(WATCHDOG_MS, () => {
    // The base follows the window only outside composing; otherwise a window shrunk by the
    // keyboard would pass for the full height.
    if (isComposing.value) endIfKeyboardIsGone()
    else baseHeight = innerHeight
  })

  const sources = [
    [viewport, 'resize'],
    [viewport, 'scroll'],
    [window, 'resize'],
  ] as const
  for (const [source, event] of sources) source?.addEventListener(event, measure, { passive: true })
  onScopeDispose(() => {
    for (const [source, event] of sources) source?.removeEventListener(event, measure)
  })

  return {
    isComposing,
    noteFocus() {
      isFocused.value = true
      focusedAt = Date.now()
      void nextTick(scrollToEnd)
    },
    noteBlur() {
      // An open keyboard keeps the composing going after this.
      isFocused.value = false
    },
  }
}
