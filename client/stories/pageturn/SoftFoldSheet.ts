/*
 * Draws a turning paper sheet as two clipped layers, the leaf still lying flat and the flap folded
 * over it, with a shadow cast beside the crease. Each draw derives its outlines, placement and
 * bands from one fold geometry, so they meet at the same crease. The constructor builds the tree
 * once, and drawing changes only styles.
 */
import { foldGeometry, foldShade, type SheetPose } from './geometry.ts'
import { otherSide } from './positions.ts'
import { BaseSheet, type Shading } from './sheet.ts'
import {
  applyBand,
  black,
  clipPolygonText,
  gutterGradientText,
  makeFill,
  makeLayer,
  makeOverlay,
  PAPER,
  placementText,
  setStyles,
} from './styling.ts'

/** Dark at the crease, then a gleam and a softer shade: the flat flap looks rolled. */
function rollGradient(darkness: number, shade: number): string {
  // At a shade of 0.5 the gleam has an opacity of 0.100; at 0 it vanishes together with the fold.
  const gleam = `rgba(255, 255, 255, ${(0.2 * shade).toFixed(3)})`
  const stops = [
    `${black(darkness)} 0%`,
    `${black(darkness * 0.62)} 7%`,
    `${gleam} 18%`,
    `${black(darkness * 0.4)} 40%`,
    'transparent 100%',
  ]
  return `linear-gradient(to right, ${stops.join(', ')})`
}

/** A paper sheet that folds along a straight crease. */
export class SoftFoldSheet extends BaseSheet {
  private readonly cast: HTMLElement
  private readonly castBand: HTMLElement
  private readonly leaf: HTMLElement
  private readonly leafGutter: HTMLElement
  private readonly flap: HTMLElement
  private readonly flapGutter: HTMLElement
  private readonly rollBand: HTMLElement

  constructor(document: Document, shading: Shading) {
    super(document, shading)
    this.cast = makeFill(document, 'grabfold-cast')
    this.castBand = makeOverlay(document, 'grabfold-band', { transformOrigin: '0 0' })
    this.leaf = makeLayer(document, 'grabfold-leaf', { background: PAPER, overflow: 'hidden' })
    this.leafGutter = makeFill(document, 'grabfold-gutter')
    this.flap = makeLayer(document, 'grabfold-flap', {
      transformOrigin: '0 0',
      overflow: 'hidden',
      willChange: 'transform, clip-path',
    })
    this.flapGutter = makeFill(document, 'grabfold-gutter')
    this.rollBand = makeOverlay(document, 'grabfold-band', { transformOrigin: '0 0' })
    this.cast.append(this.castBand)
    this.leaf.append(this.restingSlot, this.leafGutter)
    // The roll band sits inside the flap, so it is positioned in the flap's own coordinates and
    // moves and is clipped with it.
    this.flap.append(this.turnedSlot, this.flapGutter, this.rollBand)
    this.root.append(this.cast, this.leaf, this.flap)
  }

  draw(pose: SheetPose) {
    const { shadow, gutter, lift } = this.shading
    const fold = foldGeometry(pose)
    const shade = foldShade(pose.progress)
    const darkness = shadow * shade

    // Clipped to the area the sheet has left, so the shadow falls on the page beneath and not on
    // the leaf.
    this.cast.style.clipPath = clipPolygonText(fold.uncovered)
    applyBand(this.castBand, fold.cast, `linear-gradient(to right, ${black(darkness)}, transparent)`)

    this.leaf.style.clipPath = clipPolygonText(fold.leaf)
    this.leafGutter.style.backgroundImage = gutterGradientText(pose.spine, gutter)

    // The tint grows with the fold: a lift of 8 at a shade of 0.5 mixes in 4.0% of the lift
    // colour.
    setStyles(this.flap, {
      backgroundColor: `color-mix(in oklab, ${PAPER}, var(--grabfold-lift, #ffffff) ${(lift * shade).toFixed(1)}%)`,
      clipPath: clipPolygonText(fold.flap),
      transform: placementText(fold.place),
    })
    // The flap shows the sheet's other face, whose gutter is on the opposite side.
    this.flapGutter.style.backgroundImage = gutterGradientText(otherSide(pose.spine), gutter)
    applyBand(this.rollBand, fold.roll, rollGradient(darkness, shade))
  }
}
