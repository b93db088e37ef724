import { callNative } from '../nativeBridge.ts'

const HIDDEN_MS = 40

const isTextField = (element: Element | null): element is HTMLElement =>
  element instanceof HTMLElement &&
  element.matches('textarea, input, [contenteditable=""], [contenteditable="true"]')

const isShown = (element: HTMLElement) => element.getClientRects().length > 0

function findFocusedInput(): HTMLElement | undefined {
  const focused = document.activeElement
  if (isTextField(focused)) return focused
  return ['textarea', 'input']
    .flatMap((kind) => [...document.querySelectorAll<HTMLElement>(kind)])
    .find(isShown)
}

/** Puts the soft keyboard away before a panel rises. Some keyboards only go when their field vanishes for a moment. */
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
