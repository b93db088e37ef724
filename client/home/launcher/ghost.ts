import { prefersReducedMotion } from '../../kit/reducedMotion.ts'
import type { Point } from './drag.ts'

const SETTLE_MS = 180

interface GhostLook {
  /** Drawn above the finger, so that the cell under it can be seen; otherwise it keeps the offset at which it was grabbed. */
  isAbove: boolean
}

const ABOVE_PX = 64

/** The copy of a lifted block that follows the finger. Only its transform changes while it moves. */
export class Ghost {
  readonly #element: HTMLElement
  readonly #start: Point
  readonly #scale: number

  constructor(source: HTMLElement, layer: HTMLElement, start: Point, { isAbove }: GhostLook) {
    const { left, top, width, height } = source.getBoundingClientRect()
    const frame = layer.getBoundingClientRect()
    const copy = source.cloneNode(true) as HTMLElement
    copy.removeAttribute('style')
    const element = document.createElement('div')
    element.className = 'ghost'
    Object.assign(element.style, {
      left: `${(isAbove ? start.x - width / 2 : left) - frame.left}px`,
      top: `${(isAbove ? start.y - ABOVE_PX : top) - frame.top}px`,
      width: `${width}px`,
      height: `${height}px`,
    })
    element.append(copy)
    layer.append(element)
    this.#element = element
    this.#start = start
    this.#scale = isAbove ? 1.15 : 1.06
    this.follow(start)
  }

  follow({ x, y }: Point) {
    const { x: startX, y: startY } = this.#start
    this.#element.style.transform = `translate3d(${x - startX}px, ${y - startY}px, 0) scale(${this.#scale})`
  }

  /** Ends it; the block itself goes on from where the ghost was to its new place. */
  settle(block?: HTMLElement | null) {
    const from = this.#element.getBoundingClientRect()
    this.#element.remove()
    if (!block || prefersReducedMotion()) return
    const to = block.getBoundingClientRect()
    const shift = `translate(${from.left - to.left}px, ${from.top - to.top}px) scale(${this.#scale})`
    block.animate([{ transform: shift }, { transform: 'none' }], { duration: SETTLE_MS, easing: 'ease-out' })
  }
}
