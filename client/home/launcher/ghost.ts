import type { Point } from './drag.ts'

const SETTLE_MS = 180

const isCalm = () => matchMedia('(prefers-reduced-motion: reduce)').matches

/** The copy of a lifted block that follows the finger. Only its transform changes while it moves. */
export class Ghost {
  readonly #element: HTMLElement
  readonly #start: Point

  constructor(source: HTMLElement, layer: HTMLElement, start: Point) {
    const { left, top, width, height } = source.getBoundingClientRect()
    const frame = layer.getBoundingClientRect()
    const copy = source.cloneNode(true) as HTMLElement
    copy.removeAttribute('style')
    const element = document.createElement('div')
    element.className = 'ghost'
    Object.assign(element.style, {
      left: `${left - frame.left}px`,
      top: `${top - frame.top}px`,
      width: `${width}px`,
      height: `${height}px`,
    })
    element.append(copy)
    layer.append(element)
    this.#element = element
    this.#start = start
    this.follow(start)
  }

  follow({ x, y }: Point) {
    this.#element.style.transform = `translate3d(${x - this.#start.x}px, ${y - this.#start.y}px, 0) scale(1.06)`
  }

  /** Ends it; the block itself goes on from where the ghost was to its new place. */
  settle(block?: HTMLElement | null) {
    const from = this.#element.getBoundingClientRect()
    this.#element.remove()
    if (!block || isCalm()) return
    const to = block.getBoundingClientRect()
    const shift = `translate(${from.left - to.left}px, ${from.top - to.top}px) scale(1.06)`
    block.animate([{ transform: shift }, { transform: 'none' }], { duration: SETTLE_MS, easing: 'ease-out' })
  }
}
