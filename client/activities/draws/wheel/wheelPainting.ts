/*
 * Paints the prize wheel in two stages. paintFace puts everything that turns on a canvas of its
 * own; for each frame paintWheel draws that picture at the current angle, blurred if need be, and
 * then lays the pointer and the highlight over it. The face carries the size, pixel ratio and
 * prize count that the later stage relies on, so it has to be made again when the prizes or the
 * size change. The blurred copy is kept on the face and goes with it.
 */
import { clearedPen, LABEL_FONTS, type Pen, pixelRatio, styled } from '../canvas.ts'
import { type ActivityPrize, cutName } from '../prizes.ts'
import { segmentStart, TURN } from './wheelMotion.ts'

const OUTLINE = '#E4E4E4'
const GOLD = '#D4AF37'
/** Sizes on the face are given for a wheel of this radius. */
const DESIGN_RADIUS = 150
const HUB_RADIUS = 74

/**
 * The fill is picked by the parity of the index, so only common segments alternate; the other two
 * repeat one colour.
 */
const segmentColours = {
  common: { fills: ['#FFFFFF', '#F4F4F4'], label: '#555555' },
  rare: { fills: ['#FFF7E6', '#FFF7E6'], label: '#8A6D00' },
  epic: { fills: ['#111111', '#111111'], label: '#FFFFFF' },
}

/** Segments, labels and hub: drawn once for a prize list, and turned as one picture in every frame. */
export interface WheelFace {
  picture: HTMLCanvasElement
  size: number
  ratio: number
  count: number
  /** The picture under the blur that was last asked for. */
  blurred?: { picture: HTMLCanvasElement; filter: string }
}

interface WheelFrame {
  angle: number
  blur: number
  highlight?: { index: number; alpha: number }
}

/**
 * Leaves 3% of the size free on each side for the outline and the pointer: a size of 300 gives a
 * radius of 141.
 */
const radiusOf = (size: number) => size / 2 - 0.03 * size
/**
 * Scales with the wheel: at a size of 300 it is 2 × 74 × 141 / 150, about 139.
 */
export const hubDiameter = (size: number) => (2 * HUB_RADIUS * radiusOf(size)) / DESIGN_RADIUS

function paintSegment(pen: Pen, { rarity }: ActivityPrize, index: number, count: number, radius: number) {
  const start = segmentStart(index, count)
  styled(pen, { fillStyle: segmentColours[rarity].fills[index % 2] }, () => {
    pen.moveTo(0, 0)
    pen.arc(0, 0, radius, start, segmentStart(index + 1, count))
    pen.fill()
  })
  // Only the starting edge gets a line, since the other edge is where the next segment starts.
  styled(pen, { strokeStyle: '#FFFFFF', lineWidth: 2 }, () => {
    pen.moveTo(0, 0)
    pen.lineTo(Math.cos(start) * radius, Math.sin(start) * radius)
    pen.stroke()
  })
}

function paintLabel(pen: Pen, { name, rarity }: ActivityPrize, angle: number, radius: number) {
  // The font shrinks with the wheel but not below 11px, which is reached at a radius of about 127.
  const font = `bold ${Math.max(11, (13 * radius) / DESIGN_RADIUS)}px ${LABEL_FONTS}`
  styled(
    pen,
    { font, fillStyle: segmentColours[rarity].label, textAlign: 'center', textBaseline: 'middle' },
    () => pen.fillText(cutName(name, 6), Math.cos(angle) * 0.747 * radius, Math.sin(angle) * 0.747 * radius),
  )
}

export function paintFace(prizes: ActivityPrize[], size: number): WheelFace {
  const face = { picture: document.createElement('canvas'), size, ratio: pixelRatio(), count: prizes.length }
  const pen = clearedPen(face.picture, size, size, face.ratio)
  // The face is still returned, with nothing painted on it, so callers get a usable object either
  // way.
  if (!pen) return face
  const radius = radiusOf(size)
  // From here on the origin is the centre, as the arcs and the label positions expect.
  pen.translate(size / 2, size / 2)
  styled(pen, { strokeStyle: OUTLINE, lineWidth: 1.5 }, () => {
    pen.arc(0, 0, radius + 2, 0, TURN)
    pen.stroke()
  })
  for (const [index, prize] of prizes.entries()) paintSegment(pen, prize, index, face.count, radius)
  // A second pass, so that no segment's fill can cover the label of a neighbour.
  for (const [index, prize] of prizes.entries())
    paintLabel(pen, prize, segmentStart(index + 0.5, face.count), radius)
  // Comes last because it covers the inner ends of the segments and their dividing lines.
  styled(pen, { fillStyle: '#FFFFFF', strokeStyle: OUTLINE, lineWidth: 1 }, () => {
    pen.arc(0, 0, hubDiameter(size) / 2, 0, TURN)
    pen.fill()
    pen.stroke()
  })
  return face
}

/**
 * Blurring is most of what a frame costs. A blur looks the same at every angle, so the face is blurred only when the
 * strength changes, and that copy is turned.
 */
function pictureUnder(face: WheelFace, blur: number) {
  if (blur <= 0.3) return face.picture
  // Rounding to a tenth lets nearby strengths share a copy: 2.76 and 2.8 both give "blur(2.8px)".
  // While the wheel cruises the strength is constant, so one copy serves every frame.
  const filter = `blur(${blur.toFixed(1)}px)`
  if (face.blurred?.filter === filter) return face.blurred.picture
  const { size, ratio } = face
  // The same canvas is painted over for each new strength, so a returned picture holds only until
  // the next change.
  const picture = face.blurred?.picture ?? document.createElement('canvas')
  const pen = clearedPen(picture, size, size, ratio)
  if (pen) styled(pen, { filter }, () => pen.drawImage(face.picture, 0, 0, size, size))
  face.blurred = { picture, filter }
  return picture
}

function paintPointer(pen: Pen, radius: number) {
  styled(
    pen,
    { fillStyle: '#111111', strokeStyle: '#FFFFFF', shadowColor: 'rgba(0, 0, 0, 0.25)', shadowBlur: 5 },
    () => {
      // Up is negative: the tip reaches 12 inside the rim and the base stands 8 outside it.
      pen.moveTo(0, 12 - radius)
      pen.lineTo(-11, -8 - radius)
      pen.lineTo(11, -8 - radius)
      pen.closePath()
      pen.fill()
      // Without an edge it would vanish on an epic segment, and at night
      pen.shadowBlur = 0
      pen.stroke()
    },
  )
}

function paintHighlight(pen: Pen, from: number, to: number, radius: number, globalAlpha: number) {
  const arc = () => {
    // The arc is cut by 0.04 radians at both ends, to keep the stroke off the neighbouring
    // segments.
    pen.arc(0, 0, radius - 2, from + 0.04, to - 0.04)
    pen.stroke()
  }
  // The wide glowing gold goes first, and the thin white line then runs along its middle.
  styled(pen, { globalAlpha, strokeStyle: GOLD, lineWidth: 4, shadowColor: GOLD, shadowBlur: 12 }, arc)
  styled(pen, { globalAlpha, strokeStyle: '#FFFFFF', lineWidth: 1.5 }, arc)
}

export function paintWheel(
  canvas: HTMLCanvasElement,
  face: WheelFace,
  { angle, blur, highlight }: WheelFrame,
) {
  const { size, count } = face
  const pen = clearedPen(canvas, size, size, face.ratio)
  // With no prizes the canvas stays empty, without even a pointer, and the division by the count
  // below is never reached.
  if (!pen || count === 0) return
  const radius = radiusOf(size)
  pen.translate(size / 2, size / 2)
  const picture = pictureUnder(face, blur)
  // A blurred picture has no edges that would need smoothing
  styled(pen, { imageSmoothingEnabled: picture === face.picture }, () => {
    pen.rotate(angle)
    pen.drawImage(picture, -size / 2, -size / 2, size, size)
  })
  // Painted outside the rotated step, so it stays at the top while the wheel turns.
  paintPointer(pen, radius)
  if (!highlight || highlight.alpha <= 0 || highlight.index < 0 || highlight.index >= count) return
  // The pen is no longer turned here, so the wheel's angle has to be added to find the segment.
  const from = angle + segmentStart(highlight.index, count)
  paintHighlight(pen, from, from + TURN / count, radius, highlight.alpha)
}
