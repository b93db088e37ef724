import { prefersReducedMotion } from '../../../kit/reducedMotion.ts'
import type { Point } from './drag.ts'

const SETTLE_MS = 180

interface GhostLook {
  /** An app out of a folder hovers above the finger, so that the cell under it can be seen. A block stays where it was grabbed. */
  isCarried: boolean
}

const ABOVE_PX = 64
const CARRIED_SIDE = 56

/** The copy of a lifted block that follows the finger. Only its transform changes while it moves. */
export class Ghost {
  readonly #element: HTMLElement
  readonly #start: Point
  readonly #scale: number

  constructor(source: HTMLElement, layer: HTMLElement, start: Point, { isCarried }: GhostLook) {
    const { left, top, width, height } = isCarried
      ? new DOMRect(start.x - CARRIED_SIDE / 2, start.y - ABOVE_PX, CARRIED_SIDE, CARRIED_SIDE)
      : source.getBoundingClientRect()
    const frame = layer.getBoundingClientRect()
    const copy = source.cloneNode(true) as HTMLElement
    copy.removeAttribute('style')
    const element = document.createElement('div')
    element.className = isCarried ? 'ghost is-carried' : 'ghost'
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
    this.#scale = isCarried ? 1.15 : 1.06
    this.follow(start)
  }

  follow({ x, y }: Point) {
    const { x: startX, y: startY } = this.#start
    this.#element.style.transform = `translate3d(${x - startX}px, ${y - startY}px, 0) scale(${this.#scale})`
  }

  /** Removes the ghost and animates the real block from the ghost's position to its new place. */
  settle(block?: HTMLElement | null) {
    const from = this.#element.getBoundingClientRect()
    this.#element.remove()
    if (!block || prefersReducedMotion()) return
    const to = block.getBoundingClientRect()
    const shift = `translate(${from.left - to.left}px, ${from.top - to.top}px) scale(${this.#scale})`
    block.animate([{ transform: shift }, { transform: 'none' }], { duration: SETTLE_MS, easing: 'ease-out' })
  }
}
