// The little that the game pages need in place of a framework.

export function element<T extends HTMLElement = HTMLElement>(id: string): T {
  const found = document.getElementById(id)
  if (!found) throw new Error(`The page has no #${id}`)
  return found as T
}

export function create<Tag extends keyof HTMLElementTagNameMap>(tag: Tag, className = '', text = '') {
  return Object.assign(document.createElement(tag), { className, textContent: text })
}

/** Writes each value into the element with that id. */
export function showTexts(texts: Record<string, string | number>) {
  for (const [id, text] of Object.entries(texts)) element(id).textContent = String(text)
}

export const onClick = (id: string, act: () => void) => element(id).addEventListener('click', act)

export const markPressed = (button: Element, isPressed: boolean) =>
  button.setAttribute('aria-pressed', String(isPressed))

/** Fills `row` with one button for each value. The returned function marks the current one. */
export function choiceButtons<T>(
  row: Element,
  values: readonly T[],
  dress: (button: HTMLButtonElement, value: T) => void,
  choose: (value: T) => void,
) {
  const buttons = values.map((value) => {
    const button = create('button')
    dress(button, value)
    button.addEventListener('click', () => choose(value))
    return button
  })
  row.replaceChildren(...buttons)
  return (current: T | undefined) => {
    for (const [index, button] of buttons.entries()) markPressed(button, values[index] === current)
  }
}

/** A phone reports its new size only some time after it was turned. */
export function onLayoutChange(layOut: () => void, afterTurnMs: number, afterResizeMs = 0) {
  addEventListener('resize', () => (afterResizeMs ? setTimeout(layOut, afterResizeMs) : layOut()))
  addEventListener('orientationchange', () => setTimeout(layOut, afterTurnMs))
}

/** Makes `board` the largest square that fits the stage and leaves `reservedHeight` for the rest. Returns its side. */
export function fitSquare(board: HTMLElement, reservedHeight: number) {
  const side = Math.max(0, Math.floor(Math.min(element('stage').clientWidth, innerHeight - reservedHeight)))
  board.style.width = board.style.height = `${side}px`
  return side
}

/** Calls `tick` with the seconds left, at once and then every second, and `end` at zero. Returns a way to cancel. */
export function countDown(seconds: number, tick: (left: number) => void, end: () => void) {
  let left = seconds
  tick(left)
  const timer = setInterval(() => {
    if (--left > 0) return tick(left)
    clearInterval(timer)
    end()
  }, 1000)
  return () => clearInterval(timer)
}

export function drawingContext(canvas: HTMLCanvasElement) {
  const context = canvas.getContext('2d')
  if (!context) throw new Error('This device has no 2D canvas')
  return context
}
