/*
 * Keeps a drawing on a canvas and works in CSS pixels whatever the screen's density. Strokes and
 * clearing first push a full copy of the canvas, and undo paints the latest copy back. `fit` must
 * run before the first stroke, because a side of 0 makes `startStroke` return at once.
 */
import { create, drawingContext } from '../frame/page.ts'

const MOST_UNDOS = 10
const SAVED_SIDE = 480
export const WHITE = '#fff'

interface Point {
  x: number
  y: number
}

/** The drawing on a square canvas, with its undo stack. */
export function openPaper(canvas: HTMLCanvasElement) {
  const context = drawingContext(canvas)
  const undos: HTMLCanvasElement[] = []
  let side = 0
  let stroke: { last: Point; middle: Point } | undefined

  function copy(pixels = canvas.width) {
    const copied = Object.assign(create('canvas'), { width: pixels, height: pixels })
    drawingContext(copied).drawImage(canvas, 0, 0, pixels, pixels)
    return copied
  }

  /** White paper, with `picture` stretched over it whatever size it was taken at. */
  function cover(picture?: HTMLCanvasElement) {
    context.fillStyle = WHITE
    context.fillRect(0, 0, side + 1, side + 1)
    if (picture) context.drawImage(picture, 0, 0, side, side)
  }

  function remember() {
    undos.push(copy())
    // The oldest copy goes first, so ten steps at most can be undone.
    if (undos.length > MOST_UNDOS) undos.shift()
  }

  function curve(from: Point, control: Point, to: Point) {
    context.beginPath()
    context.moveTo(from.x, from.y)
    context.quadraticCurveTo(control.x, control.y, to.x, to.y)
    context.stroke()
  }

  return {
    fit(newSide: number) {
      if (newSide < 20 || newSide === side) return
      // The copy has to come before the resize, because setting a canvas's width erases it and
      // resets its context. For the same reason the scale and line ends are set again below.
      const drawing = side > 0 ? copy() : undefined
      side = newSide
      // At most two device pixels per CSS pixel: side 300 at a ratio of 3 gives 600 pixels and a
      // scale of 2.
      canvas.width = canvas.height = Math.round(side * Math.min(2, devicePixelRatio))
      context.scale(canvas.width / side, canvas.width / side)
      context.lineCap = context.lineJoin = 'round'
      stroke = undefined
      cover(drawing)
    },
    startStroke(point: Point, colour: string, width: number) {
      if (!side) return
      remember()
      context.fillStyle = context.strokeStyle = colour
      context.lineWidth = width
      context.beginPath()
      // The dot makes a tap without movement leave a mark.
      context.arc(point.x, point.y, width / 2, 0, 2 * Math.PI)
      context.fill()
      stroke = { last: point, middle: point }
    },
    /** Curves from midpoint to midpoint, which rounds the corners between the finger's samples. */
    continueStroke(point: Point) {
      if (!stroke) return
      const middle = { x: (stroke.last.x + point.x) / 2, y: (stroke.last.y + point.y) / 2 }
      // With samples at x = 0, 10 and 20 this draws 0 to 5, then 5 to 15 bending at 10;
      // `endStroke` adds the missing 15 to 20.
      curve(stroke.middle, stroke.last, middle)
      stroke = { last: point, middle }
    },
    endStroke() {
      if (stroke) curve(stroke.middle, stroke.last, stroke.last)
      stroke = undefined
    },
    /** False when there is nothing to undo. */
    undo() {
      const earlier = undos.pop()
      if (earlier) cover(earlier)
      return Boolean(earlier)
    },
    clear() {
      // Clearing can be undone like a stroke.
      remember()
      cover()
    },
    toPicture: () => copy(SAVED_SIDE).toDataURL('image/png'),
  }
}
