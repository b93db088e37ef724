import type { SheetPose } from './geometry.ts'
import type { Binding } from './layout.ts'
import type { PageFace, Side } from './positions.ts'
import { makeElement, makeLayer, px, setStyles } from './styling.ts'

export interface Shading {
  /** Strength of the fold's shadows, 0 to 1. */
  shadow: number
  /** Strength of the shade beside the spine, 0 to 1. */
  gutter: number
  /** Percent of the lift colour in the flap at mid-turn. */
  lift: number
}

/** Draws the leaf in flight. The engine moves the painted faces into its two slots. */
export interface TurningSheet {
  root: HTMLElement
  restingSlot: HTMLElement
  turnedSlot: HTMLElement
  setShading(shading: Shading): void
  setOutside(restingIsOutsideCover: boolean, turnedIsOutsideCover: boolean): void
  place(left: number, width: number, height: number): void
  show(): void
  hide(): void
  draw(pose: SheetPose): void
  setFaces?(resting: PageFace | undefined, turned: PageFace | undefined, spine: Side): void
  setBinding?(binding: Binding): void
  clear?(): void
  destroy?(): void
}

/** What the built-in sheets share. */
export abstract class BaseSheet implements TurningSheet {
  readonly root: HTMLElement
  readonly restingSlot: HTMLElement
  readonly turnedSlot: HTMLElement
  protected shading: Shading

  constructor(document: Document, shading: Shading) {
    this.shading = shading
    this.root = makeElement(document, 'grabfold-sheet', {
      zIndex: '3',
      // The bands resize on every frame; containment keeps that from laying out the page
      contain: 'size layout',
      pointerEvents: 'none',
      display: 'none',
    })
    this.root.setAttribute('aria-hidden', 'true')
    this.restingSlot = makeLayer(document, 'grabfold-slot')
    this.turnedSlot = makeLayer(document, 'grabfold-slot')
  }

  abstract draw(pose: SheetPose): void

  setOutside(_restingIsOutsideCover: boolean, _turnedIsOutsideCover: boolean) {}

  setShading(shading: Shading) {
    this.shading = shading
  }

  place(left: number, width: number, height: number) {
    setStyles(this.root, { left: px(left), width: px(width), height: px(height) })
  }

  show() {
    this.root.style.display = 'block'
  }

  hide() {
    this.root.style.display = 'none'
  }
}
