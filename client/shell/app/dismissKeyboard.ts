import { callNative } from '../native/nativeBridge.ts'

const HIDDEN_MS = 40

const textInput = 'input:not([type="checkbox"], [type="radio"], [type="range"], [type="file"])'

const isShown = (element: HTMLElement) => element.getClientRects().length > 0

function findFocusedInput(): HTMLElement | undefined {
  const focused = document.activeElement
  const isTyping = focused?.matches(`textarea, ${textInput}, [contenteditable]`)
  if (isTyping && focused instanceof HTMLElement) return focused
  return ['textarea', textInput]
    .flatMap((kind) => [...document.querySelectorAll<HTMLElement>(kind)])
    .find(isShown)
}

/** Hides the soft keyboard before a panel opens. Some keyboards only close when their field disappears for a moment. */
export function dismissKeyboard() {
  const field = findFocusedInput()
  callNative('hideKeyboard')
  if (document.activeElement instanceof HTMLElement) document.activeElement.blur()
  if (!field) return
  const before = field.style.display
  field.style.display = 'none'
  field.getBoundingClientRect() // Laid out once without it
  setTimeout(() => {
    field.style.display = before
  }, HIDDEN_MS)
}
