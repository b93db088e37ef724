import type { BookState } from './BookState.ts'
import { contentTransform } from './layout.ts'
import { faceOfKey, type PageFace, pageKey } from './positions.ts'
import { makeElement, setStyles } from './styling.ts'

/** How many faces stay painted besides those on show. */
const SPARE_FACES = 6

interface Painted {
  element: HTMLElement
  cleanUp?: unknown
}

/** The faces that the host has painted. Each is one element, which moves between the cells and the turning sheet. */
export class PaintedPages {
  /** In the order of their last showing, the latest last. */
  private readonly painted = new Map<string, Painted>()
  private readonly state: BookState
  private readonly document: Document

  constructor(state: BookState, document: Document) {
    this.state = state
    this.document = document
  }

  /** Makes a face the slot's only content, taking it from wherever it was. No face empties the slot. */
  put(slot: HTMLElement, face: PageFace | undefined) {
    if (!face) return slot.replaceChildren()
    const { element } = this.lookUp(face)
    if (element.parentNode !== slot) slot.replaceChildren(element)
  }

  /** Releases the faces that are in no slot and have been out of sight for longest. */
  collect() {
    const spare = [...this.painted].filter(([, { element }]) => !element.parentNode)
    for (const [key, page] of spare.slice(0, -SPARE_FACES)) {
      this.painted.delete(key)
      this.unpaint(page)
    }
  }

  repaint() {
    for (const [key, page] of this.painted) {
      this.unpaint(page)
      const face = faceOfKey(key)
      if (face) page.cleanUp = this.state.options.render(page.element, face)
    }
  }

  placeAll() {
    for (const { element } of this.painted.values()) this.place(element)
  }

  releaseAll() {
    for (const page of this.painted.values()) this.unpaint(page)
    this.painted.clear()
  }

  private lookUp(face: PageFace): Painted {
    const key = pageKey(face)
    const page = this.painted.get(key) ?? this.paint(face)
    this.painted.delete(key)
    this.painted.set(key, page)
    return page
  }

  private paint(face: PageFace): Painted {
    const element = makeElement(this.document, 'grabfold-content', {})
    element.dataset.page = pageKey(face)
    this.place(element)
    return { element, cleanUp: this.state.options.render(element, face) }
  }

  private place(element: HTMLElement) {
    const { cellWidth, cellHeight } = this.state.dimensions
    setStyles(element, contentTransform(this.state.options.binding, cellWidth, cellHeight))
  }

  private unpaint({ element, cleanUp }: Painted) {
    if (typeof cleanUp === 'function') cleanUp()
    else element.replaceChildren()
  }
}
