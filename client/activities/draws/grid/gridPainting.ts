/*
 * Paints the whole prize grid anew on each call: the background first, then each cell in reading
 * order. A cell is built up in layers, namely tile, light, picture and text, so each layer may
 * cover the one before. The painters know nothing of a cell's place, because the pen is moved to
 * its corner beforehand. They all draw through styled, which puts the pen's settings, clip and
 * position back, so nothing leaks from one layer or cell into the next.
 */
import type { GridConfig } from '../../../../contract/play/activities.ts'
import { clearedPen, LABEL_FONTS, type Pen, pixelRatio, styled } from '../canvas.ts'
import { type ActivityPrize, cutName } from '../prizes.ts'
import { buttonColours, type CellColours, prizeColours } from './gridColours.ts'
import { boardOf } from './gridMotion.ts'

/**
 * Left free on every side of a tile, so neighbouring tiles stand 10 pixels apart.
 */
const INSET = 5
const GOLD = '#f3cf6a'

interface GridScene {
  config: Partial<GridConfig>
  prizes: ActivityPrize[]
  /** The side of one cell. */
  size: number
  /**
   * Keyed by the prize's image address; a cell whose picture isn't in here is painted without one.
   */
  pictures: Map<string, HTMLImageElement>
  /** The cell that the light is on; -1 for none. */
  lit: number
}

const white = (alpha: number) => `rgba(255, 255, 255, ${alpha})`

/** The painters below draw one cell, with its corner at the origin. */
const outlineCell = (pen: Pen, size: number, inset: number, corner = Math.min(10, 0.12 * size)) =>
  pen.roundRect(inset, inset, size - 2 * inset, size - 2 * inset, corner)

function paintTile(pen: Pen, size: number, { gradient: [from, to] }: CellColours) {
  const fill = pen.createLinearGradient(INSET, INSET, size - INSET, size - INSET)
  fill.addColorStop(0, from)
  fill.addColorStop(1, to)
  // The gloss fades out over the upper 60% of the tile: for a size of 100 it runs from 5 to 59,
  // and below that it is fully transparent.
  const gloss = pen.createLinearGradient(0, INSET, 0, INSET + 0.6 * (size - 2 * INSET))
  gloss.addColorStop(0, white(0.28))
  gloss.addColorStop(1, white(0))
  styled(pen, { fillStyle: fill, strokeStyle: white(0.45) }, () => {
    outlineCell(pen, size, INSET)
    pen.fill()
    // The outline is still the current path, so the gloss and the border reuse it.
    pen.fillStyle = gloss
    pen.fill()
    pen.stroke()
  })
}

function paintLight(pen: Pen, size: number) {
  styled(pen, { fillStyle: white(0.28), strokeStyle: GOLD, lineWidth: 3 }, () => {
    outlineCell(pen, size, INSET + 1)
    pen.fill()
    // Set only after the fill, so that the glow comes from the gold line and not from the pale
    // surface.
    Object.assign(pen, { shadowColor: '#c8921a', shadowBlur: 12 })
    pen.stroke()
  })
}

function paintPicture(pen: Pen, size: number, picture: HTMLImageElement) {
  styled(pen, {}, () => {
    outlineCell(pen, size, 10, 8)
    // Rounds the picture's corners. The clip lasts until styled restores the pen; otherwise later
    // layers would be cut off as well.
    pen.clip()
    pen.drawImage(picture, 10, 10, size - 20, size - 20)
  })
}

function paintDisc(pen: Pen, size: number) {
  styled(pen, { fillStyle: white(0.9), shadowColor: 'rgba(0, 0, 0, 0.18)', shadowBlur: 8 }, () => {
    // The diameter is 56% of the cell, but leaves at least 8 pixels on each side: a size of 100
    // gives 56, a size of 30 gives 14.
    pen.arc(size / 2, size / 2, Math.min(0.56 * size, size - 16) / 2, 0, 2 * Math.PI)
    pen.fill()
  })
}

function paintText(
  pen: Pen,
  size: number,
  text: string,
  font: string,
  { isLight }: CellColours,
  isOnPicture = false,
) {
  const ink = isLight
    ? { fillStyle: '#2f2b33', shadowColor: white(0.6) }
    : { fillStyle: '#ffffff', shadowColor: 'rgba(0, 0, 0, 0.4)' }
  styled(
    pen,
    { ...ink, shadowOffsetY: 1, font: `${font} ${LABEL_FONTS}`, textAlign: 'center', textBaseline: 'middle' },
    () => {
      if (isOnPicture) {
        // The ink suits the cell's colour, which a picture covers
        Object.assign(pen, { strokeStyle: isLight ? '#ffffff' : '#2f2b33', lineWidth: 4, lineJoin: 'round' })
        // The outline goes first, since half its width falls inside the letters and would thin
        // them if drawn over the fill.
        pen.strokeText(text, size / 2, size / 2)
      }
      pen.fillText(text, size / 2, size / 2)
    },
  )
}

function paintCell(
  pen: Pen,
  { config, prizes, size, pictures, lit }: GridScene,
  index: number,
  isButton: boolean,
) {
  // Prizes are looked up by cell number, and the button's cell counts too: on a 3 by 3 board,
  // prizes[4] lends the button its picture, but neither its colour nor its name.
  const prize = prizes[index]
  const colours = isButton ? buttonColours(config.active_color) : prizeColours(index, prize?.color)
  const picture = pictures.get(prize?.image ?? '')
  paintTile(pen, size, colours)
  if (index === lit) paintLight(pen, size)
  if (picture) paintPicture(pen, size, picture)
  if (isButton) {
    paintDisc(pen, size)
    // The text grows with the cell but stays at 13 pixels or more: a size of 80 gives 13, a size
    // of 100 gives 15.
    paintText(pen, size, config.button_text || '抽奖', `bold ${Math.max(13, 0.15 * size)}px`, colours)
  } else if (prize?.name) {
    paintText(pen, size, cutName(prize.name, 5), `500 ${Math.max(11, 0.115 * size)}px`, colours, !!picture)
  }
}

export function paintGrid(canvas: HTMLCanvasElement, scene: GridScene) {
  const { config, size } = scene
  const { rows, cols, count, button } = boardOf(config)
  // The board is measured in CSS pixels; clearedPen scales it for the screen.
  const pen = clearedPen(canvas, cols * size, rows * size, pixelRatio())
  if (!pen) return
  styled(pen, { fillStyle: config.background || '#f6efe8', strokeStyle: 'rgba(0, 0, 0, 0.08)' }, () => {
    pen.roundRect(0, 0, cols * size, rows * size, 14)
    pen.fill()
    pen.stroke()
  })
  for (let index = 0; index < count; index++) {
    styled(pen, {}, () => {
      // With 3 columns, cell 5 lands in column 2 of row 1, both counted from 0. Without the
      // restore after each cell these shifts would add up.
      pen.translate((index % cols) * size, Math.floor(index / cols) * size)
      paintCell(pen, scene, index, index === button)
    })
  }
}
