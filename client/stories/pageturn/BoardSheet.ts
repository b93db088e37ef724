/*
 * Draws a rigid sheet as one flat leaf with two faces back to back, turned in 3D about the spine.
 * The constructor builds the leaf and a cast shadow under it, `place` fits the perspective to the
 * width, and `draw` sets the angle and the shading for a given progress. The flags stored by
 * setOutside are read at the next `draw`, so they have no effect until then.
 */
import { clamp } from '../../kit/numbers.ts'
import { foldShade, type SheetPose } from './geometry.ts'
import { otherSide, type Side } from './positions.ts'
import { BaseSheet, type Shading } from './sheet.ts'
import { awayFrom, black, gutterGradientText, makeFill, makeLayer, PAPER, setStyles } from './styling.ts'

/**
 * The viewing distance as a multiple of the sheet's width, so the swing looks alike at each size:
 * a width of 300 gives 1800px.
 */
const PERSPECTIVE_PER_WIDTH = 6

/**
 * The gutter and the shade come after the slot, so they lie over the page's content. The hidden
 * back lets the face vanish once the leaf has swung past a right angle.
 */
function makeFace(document: Document, slot: HTMLElement) {
  const element = makeLayer(document, 'grabfold-board-face', {
    background: `var(--grabfold-board, ${PAPER})`,
    backfaceVisibility: 'hidden',
    overflow: 'hidden',
  })
  const gutter = makeFill(document, 'grabfold-gutter')
  const shade = makeFill(document, 'grabfold-shade', { background: '#000', opacity: '0' })
  element.append(slot, gutter, shade)
  return { element, gutter, shade, isOutside: false }
}

type BoardFace = ReturnType<typeof makeFace>

/** A hard cover or rigid sheet, which swings about the spine. */
export class BoardSheet extends BaseSheet {
  private readonly cast: HTMLElement
  private readonly leaf: HTMLElement
  private readonly resting: BoardFace
  private readonly turned: BoardFace

  constructor(document: Document, shading: Shading) {
    super(document, shading)
    this.cast = makeFill(document, 'grabfold-cast')
    // Without preserve-3d the faces would be flattened into the leaf, and their hidden backs
    // wouldn't follow its swing.
    this.leaf = makeLayer(document, 'grabfold-board-leaf', {
      transformStyle: 'preserve-3d',
      willChange: 'transform',
    })
    this.resting = makeFace(document, this.restingSlot)
    this.turned = makeFace(document, this.turnedSlot)
    // Turned in advance, so that it reads the right way round once the leaf has swung through its
    // own 180 degrees.
    this.turned.element.style.transform = 'rotateY(180deg)'
    this.leaf.append(this.resting.element, this.turned.element)
    this.root.classList.add('grabfold-board')
    // The cast shadow goes in first and so lies beneath the leaf.
    this.root.append(this.cast, this.leaf)
  }

  override setOutside(restingIsOutsideCover: boolean, turnedIsOutsideCover: boolean) {
    this.resting.isOutside = restingIsOutsideCover
    this.turned.isOutside = turnedIsOutsideCover
  }

  override place(left: number, width: number, height: number) {
    super.place(left, width, height)
    this.root.style.perspective = `${Math.round(PERSPECTIVE_PER_WIDTH * width)}px`
  }

  draw({ spine, width, progress }: SheetPose) {
    // A spine on the left swings the leaf towards negative angles: a progress of 0.25 gives -45
    // degrees, and values outside 0 to 1 stop at the ends.
    const angle = (spine === 'left' ? -180 : 180) * clamp(progress, 0, 1)
    const hinge = spine === 'left' ? '0% 50%' : '100% 50%'
    const shade = foldShade(progress)
    const darkness = this.shading.shadow * shade

    this.root.style.perspectiveOrigin = hinge
    setStyles(this.leaf, { transformOrigin: hinge, transform: `rotateY(${angle.toFixed(2)}deg)` })
    this.shadeFace(this.resting, spine, darkness)
    // The back of the leaf is mirrored, so its spine lies at the opposite edge.
    this.shadeFace(this.turned, otherSide(spine), darkness)

    // At least 1px, so that the gradient keeps a length when the shade is 0. With a width of 300
    // and a shade of 1 it reaches 165px. The shadow is shown during the first half of the swing
    // and hidden from 0.5 on.
    const reach = Math.max(1, width * 0.55 * shade).toFixed(1)
    setStyles(this.cast, {
      backgroundImage: `linear-gradient(${awayFrom(spine)}, ${black(darkness * 0.8)}, transparent ${reach}px)`,
      opacity: progress < 0.5 ? '1' : '0',
    })
  }

  private shadeFace(face: BoardFace, spine: Side, darkness: number) {
    face.shade.style.opacity = (darkness * 0.9).toFixed(3)
    face.gutter.style.backgroundImage = face.isOutside
      ? 'none'
      : gutterGradientText(spine, this.shading.gutter)
  }
}
