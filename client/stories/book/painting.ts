// Tools for painting on 2D canvases: the book's textures, covers and the share card.

export type Pen = CanvasRenderingContext2D
export type Area = [x: number, y: number, width: number, height: number]

export const SERIF = '"Songti SC", "Noto Serif SC", "SimSun", "STSong", serif'
export const SANS = '"PingFang SC", "Microsoft YaHei", "Noto Sans SC", sans-serif'

export const brown = (opacity: number | string) => `rgba(58, 44, 26, ${opacity})`
export const white = (opacity: number) => `rgba(255, 255, 255, ${opacity})`

/**
 * A fixed start: the same paintings made in the same order get the same grain on each load. One
 * draw more or less shifts the grain of everything painted after it.
 */
let seed = 20261128

/** One sequence for the whole page, so the grain differs from one painting to the next. */
export function random() {
  // The mask keeps 31 bits, so the seed is never negative and the result stays between 0 and 1.
  seed = (seed * 1103515245 + 12345) & 0x7fffffff
  return seed / 2147483647
}

/** More pixels than layout units keep thin strokes unbroken. */
export function texCanvas(width: number, height: number, scale = 1.5): Pen {
  const canvas = document.createElement('canvas')
  canvas.width = Math.round(width * scale)
  canvas.height = Math.round(height * scale)
  const pen = canvas.getContext('2d')
  if (!pen) throw new Error('No 2D canvas')
  // Must follow the sizing, since setting a canvas's width or height resets its pen. From here on
  // callers work in layout units.
  pen.scale(scale, scale)
  return pen
}

/**
 * Leaves its colour on the pen. Text drawn afterwards needs `setLettering` again, or it takes the
 * colour of the area.
 */
export function fill(pen: Pen, colour: string, area: Area) {
  pen.fillStyle = colour
  pen.fillRect(...area)
}

/**
 * The stops are added to the gradient passed in, so give it a new one each time. Its coordinates
 * are those of the canvas, not of the area.
 */
export function fillWith(pen: Pen, gradient: CanvasGradient, area: Area, stops: [number, string][]) {
  for (const [offset, colour] of stops) gradient.addColorStop(offset, colour)
  pen.fillStyle = gradient
  pen.fillRect(...area)
}

export function stroke(pen: Pen, colour: string, width: number) {
  pen.strokeStyle = colour
  pen.lineWidth = width
  pen.stroke()
}

export function paperBase(tint: string, width: number, height: number) {
  const pen = texCanvas(width, height)
  const whole: Area = [0, 0, width, height]
  // The tint is opaque and has to come first; the specks and the shading are faint layers over it.
  fill(pen, tint, whole)
  for (let speck = 0; speck < 11000; speck++) {
    const area: Area = [random() * width, random() * height, 1.6, 1.6]
    fill(pen, random() > 0.52 ? white(0.03) : brown(0.03), area)
  }
  const shading = pen.createRadialGradient(
    width / 2,
    0.34 * height,
    0.2 * width,
    width / 2,
    height / 2,
    0.86 * height,
  )
  fillWith(pen, shading, whole, [
    [0, white(0.022)],
    [1, brown(0.042)],
  ])
  return pen
}

/** Breaks between any two characters, as Chinese text allows. */
export function wrapLines(pen: Pick<Pen, 'measureText'>, text: string, width: number) {
  const lines: string[] = []
  let line = ''
  // Goes by code point, so a character made of two UTF-16 units isn't split. A line that fits
  // exactly is kept, and a single character wider than the limit gets a line to itself.
  for (const character of text) {
    if (character === '\n') {
      lines.push(line)
      line = ''
    } else if (line && pen.measureText(line + character).width > width) {
      lines.push(line)
      line = character
    } else line += character
  }
  // Empty text gives no lines. A blank line within the text is kept, but a line break at the very
  // end adds none.
  return line ? [...lines, line] : lines
}

/** Fills the area with the middle of the picture. */
export function drawCoverCrop(pen: Pen, picture: HTMLImageElement, area: Area) {
  const { naturalWidth, naturalHeight } = picture
  // The larger ratio fills both directions, and the rest is cut off evenly on two sides. For a
  // picture of 1600 by 900 in an area of 742 by 928 the ratios are 0.46 and 1.03, so about 720 of
  // the 1600 columns are used, starting at 440, at full height.
  const scale = Math.max(area[2] / naturalWidth, area[3] / naturalHeight)
  const width = area[2] / scale
  const height = area[3] / scale
  pen.drawImage(picture, (naturalWidth - width) / 2, (naturalHeight - height) / 2, width, height, ...area)
}

export function roundedRect(pen: Pen, [x, y, width, height]: Area, radius: number) {
  // Kept to half the shorter side, beyond which opposite corners would overlap.
  const r = Math.min(radius, width / 2, height / 2)
  const right = x + width
  const bottom = y + height
  // Only lays the path. The caller fills, strokes or clips it, and may do several of these in
  // turn.
  pen.beginPath()
  pen.moveTo(x + r, y)
  pen.lineTo(right - r, y)
  pen.quadraticCurveTo(right, y, right, y + r)
  pen.lineTo(right, bottom - r)
  pen.quadraticCurveTo(right, bottom, right - r, bottom)
  pen.lineTo(x + r, bottom)
  pen.quadraticCurveTo(x, bottom, x, bottom - r)
  pen.lineTo(x, y + r)
  pen.quadraticCurveTo(x, y, x + r, y)
  pen.closePath()
}

/**
 * Moves all four sides inwards, so the size shrinks by twice the distance: 46 off a cover of 1024
 * by 1468 leaves 932 by 1376.
 */
export const inset = ([x, y, width, height]: Area, by: number): Area => [
  x + by,
  y + by,
  width - 2 * by,
  height - 2 * by,
]

export interface Lettering {
  font: string
  colour: string
  /** In em. */
  spacing?: number
  align?: CanvasTextAlign
}

/**
 * The settings stay on the pen for later measuring and writing. Spacing and alignment are set even
 * when left out, so those of the previous text don't carry over.
 */
export function setLettering(pen: Pen, { font, colour, spacing = 0, align = 'left' }: Lettering) {
  pen.font = font
  pen.fillStyle = colour
  pen.textAlign = align
  pen.letterSpacing = `${spacing}em` // A canvas that doesn't know it takes no notice
}

export function write(pen: Pen, text: string, x: number, baseline: number, lettering: Lettering) {
  setLettering(pen, lettering)
  pen.fillText(text, x, baseline)
}

/** Gives the baseline on which a further line would stand. */
export function writeLines(pen: Pen, lines: string[], x: number, baseline: number, step: number) {
  // Uses the lettering already on the pen.
  for (const [place, line] of lines.entries()) pen.fillText(line, x, baseline + place * step)
  // Two lines from 292 with a step of 110 stand at 292 and 402 and give 512. Without lines the
  // baseline comes back unchanged.
  return baseline + lines.length * step
}
