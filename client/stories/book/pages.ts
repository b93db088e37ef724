// The layouts of the two pages, the cover and the page edges.
import {
  type Area,
  brown,
  drawCoverCrop,
  fill,
  fillWith,
  inset,
  type Lettering,
  type Pen,
  paperBase,
  random,
  roundedRect,
  SANS,
  SERIF,
  setLettering,
  stroke,
  texCanvas,
  white,
  wrapLines,
  write,
  writeLines,
} from './painting.ts'
import type { StoryTexts } from './query.ts'

type Picture = HTMLImageElement | undefined

const WIDTH = 1024
/**
 * Layout units, not pixels: at the default scale of 1.5 a page of 1024 by 1422 becomes a canvas of
 * 1536 by 2133.
 */
const PAGE_HEIGHT = 1422
/**
 * 1468 / 1024 is about 1.434, the proportion of the cover's plane (1.374 / 0.958), so the picture
 * isn't stretched. Change them together.
 */
const COVER_HEIGHT = 1468
const MARGIN = 96
const STORY_PAPER = '#ded9ce'
const BLANK_PAPER = '#e4dfd4'

const ink = (opacity: number) => `rgba(10, 8, 6, ${opacity})`
const night = (opacity: number) => `rgba(8, 9, 11, ${opacity})`

/**
 * Centres on the whole page, not between margins, and overrides any `align` in the lettering.
 */
const centred = (pen: Pen, text: string, baseline: number, lettering: Lettering) =>
  write(pen, text, WIDTH / 2, baseline, { ...lettering, align: 'center' })

function gutterShade(pen: Pen, spineSide: 'left' | 'right') {
  const band = Math.round(0.062 * WIDTH)
  // The gradient runs from the outer edge of the band to the spine, so one list of stops serves
  // both pages. The band is 63 wide: from 63 down to 0 on a right page, from 961 up to 1024 on a
  // left one.
  const [outer, spine] = spineSide === 'left' ? [band, 0] : [WIDTH - band, WIDTH]
  fillWith(
    pen,
    pen.createLinearGradient(outer, 0, spine, 0),
    [Math.min(outer, spine), 0, band, PAGE_HEIGHT],
    [
      [0, brown(0)],
      [0.62, brown(0.055)],
      [1, brown(0.125)],
    ],
  )
}

function pageFoot(pen: Pen, number: string) {
  fill(pen, ink(0.22), [(WIDTH - 244) / 2, 1270, 244, 1.5])
  centred(pen, number, 1330, { font: `500 26px ${SERIF}`, colour: ink(0.8), spacing: 0.18 })
}

/**
 * Flows downwards: each block starts from the baseline that the block above gave back. With one
 * line of title the rule stands at 368 and the tagline at 462; each further title line moves
 * everything below by 110.
 */
function storyText(pen: Pen, { kicker, title, tagline, intro, note }: StoryTexts) {
  write(pen, `${kicker} · 馆藏`, MARGIN, 150, { font: `600 24px ${SANS}`, colour: ink(0.8), spacing: 0.14 })
  // Has to come before `wrapLines`, which measures with whatever font the pen holds. The same goes
  // for the blocks below.
  setLettering(pen, { font: `700 86px ${SERIF}`, colour: ink(1) })
  const underTitle = writeLines(pen, wrapLines(pen, title, 792), MARGIN, 292, 110)
  fill(pen, ink(0.4), [MARGIN, underTitle - 34, 260, 2])
  setLettering(pen, { font: `600 40px ${SERIF}`, colour: ink(1) })
  const underTagline = writeLines(pen, wrapLines(pen, tagline, 802), MARGIN, underTitle + 60, 66)
  setLettering(pen, { font: `600 35px ${SERIF}`, colour: ink(1) })
  // `writeLines` gives the baseline after the last line, so one step is taken off again. Under a
  // title and tagline of one line each, the intro starts at 564: 11 lines end at 1184 and keep the
  // whole footer, 12 end at 1246 and lose the note, 13 end at 1308 and lose the page number too.
  const lastBaseline = writeLines(pen, wrapLines(pen, intro, 806), MARGIN, underTagline + 36, 62) - 62
  // The text has no line limit, so the footer is dropped rather than overprinted
  if (lastBaseline < 1200)
    centred(pen, note, 1230, { font: `24px ${SANS}`, colour: ink(0.52), spacing: 0.08 })
  if (lastBaseline < 1260) pageFoot(pen, '01')
}

function writingInvitation(pen: Pen) {
  const rule = (y: number, opacity: number) => fill(pen, ink(opacity), [MARGIN, y, WIDTH - 2 * MARGIN, 2])
  const middle = 0.46 * PAGE_HEIGHT
  const small = { font: `30px ${SANS}`, colour: ink(0.8) }
  write(pen, '空 白 书', MARGIN, 150, { font: `600 26px ${SANS}`, colour: ink(0.8), spacing: 0.16 })
  rule(208, 0.2)
  centred(pen, '这一页还没有字', middle, { font: `52px ${SERIF}`, colour: ink(0.75) })
  centred(pen, '写下书名、一句话和配图', middle + 86, small)
  centred(pen, '合上，它就成了你自己的书', middle + 140, small)
  // Eight faint writing lines, from about 910 to 1344, which ends them above the foot of the page
  // at 1422.
  for (let line = 0; line < 8; line++) rule(0.64 * PAGE_HEIGHT + 62 * line, 0.1)
}

/** While editing, a blank page stays bare: the host lays its form on it. */
export function paintLeftPage(story: StoryTexts, isBlank: boolean, isEditing: boolean) {
  const pen = paperBase(isBlank ? BLANK_PAPER : STORY_PAPER, WIDTH, PAGE_HEIGHT)
  if (!isBlank) storyText(pen, story)
  else if (!isEditing) writingInvitation(pen)
  // Painted last, so that the shadow of the fold also falls on the text. The spine is on the right
  // of a left page.
  gutterShade(pen, 'right')
  return pen.canvas
}

function mountedPicture(pen: Pen, picture: HTMLImageElement) {
  const box: Area = [153, 156, 742, 928]
  const x = 153 + 742 / 2
  const y = 156 + 928 / 2
  pen.save()
  // Only this plain fill casts the shadow. It also gives the rounded shape a ground for a picture
  // with transparent parts.
  Object.assign(pen, { shadowBlur: 30, shadowOffsetY: 10, shadowColor: brown(0.3), fillStyle: '#cfc8ba' })
  roundedRect(pen, box, 26)
  pen.fill()
  // Switched off before the picture is drawn, or that would cast a shadow of its own.
  pen.shadowColor = 'transparent'
  // Filling leaves the path in place, so the same rounded shape now clips the picture.
  pen.clip()
  drawCoverCrop(pen, picture, box)
  fillWith(pen, pen.createRadialGradient(x, y, 0.3 * 928, x, y, 0.78 * 928), box, [
    [0.72, night(0)],
    [1, night(0.24)],
  ])
  pen.restore()
  // Outside the clip again. The rim runs 3.5 within the edge, hence the smaller radius that keeps
  // its corners in line with the picture's.
  roundedRect(pen, inset(box, 3.5), 23)
  stroke(pen, white(0.35), 2)
}

export function paintRightPage(picture: Picture, story: StoryTexts, isBlank: boolean) {
  // A story whose picture failed to load is treated like a blank book here: it gets the
  // placeholder, and its caption isn't shown.
  const shown = isBlank ? undefined : picture
  const pen = paperBase(shown ? STORY_PAPER : BLANK_PAPER, WIDTH, PAGE_HEIGHT)
  if (shown) {
    mountedPicture(pen, shown)
    centred(pen, story.caption, 1158, { font: `26px ${SANS}`, colour: ink(0.8), spacing: 0.1 })
    pageFoot(pen, '02')
  } else {
    // The dashes stay set on this pen. What follows the frame is only filled, so nothing else
    // comes out dashed.
    pen.setLineDash([14, 12])
    roundedRect(pen, [96, 136, 832, 1150], 26)
    stroke(pen, ink(0.25), 3)
    centred(pen, '配图会放在这里', 0.47 * PAGE_HEIGHT, { font: `40px ${SERIF}`, colour: ink(0.8) })
    centred(pen, '它会成为你合上书时的封面', 0.47 * PAGE_HEIGHT + 68, {
      font: `26px ${SANS}`,
      colour: ink(0.8),
    })
  }
  gutterShade(pen, 'left')
  return pen.canvas
}

const wholeCover: Area = [0, 0, WIDTH, COVER_HEIGHT]

function coverFrame(pen: Pen, distance: number, colour: string, width: number) {
  pen.beginPath()
  pen.rect(...inset(wholeCover, distance))
  stroke(pen, colour, width)
}

function blankCover() {
  const pen = paperBase('#d9d3c5', WIDTH, COVER_HEIGHT)
  const middle = COVER_HEIGHT / 2
  coverFrame(pen, 58, brown(0.3), 3)
  coverFrame(pen, 66, white(0.55), 2)
  centred(pen, '空 白 书', middle, { font: `600 92px ${SANS}`, colour: ink(0.7), spacing: 0.26 })
  centred(pen, '把你的故事放进来', middle + 96, { font: `38px ${SANS}`, colour: ink(0.8) })
  fill(pen, ink(0.3), [(WIDTH - 360) / 2, middle + 168, 360, 2])
  return pen.canvas
}

export function paintCover(picture: Picture, { title, tagline }: StoryTexts, isBlank: boolean) {
  // Without a picture even a story gets the blank cover, without its title.
  if (isBlank || !picture) return blankCover()
  const pen = texCanvas(WIDTH, COVER_HEIGHT)
  const downwards = (from: number, to: number) =>
    pen.createLinearGradient(0, from * COVER_HEIGHT, 0, to * COVER_HEIGHT)
  drawCoverCrop(pen, picture, wholeCover)
  // A gradient goes on in its end colour beyond its last stop. This one is transparent from about
  // 499 down, so it can be laid over the whole cover and darken just the top, behind the small
  // print.
  fillWith(pen, downwards(0, 0.34), wholeCover, [
    [0, night(0.58)],
    [1, night(0)],
  ])
  // The counterpart for the title: transparent down to about 661, then darker towards the bottom
  // edge, so that light letters stay readable on a bright picture.
  fillWith(pen, downwards(0.45, 1), wholeCover, [
    [0, night(0)],
    [0.5, night(0.55)],
    [1, night(0.9)],
  ])
  coverFrame(pen, 46, white(0.2), 2)
  write(pen, 'v u', 82, 128, { font: `600 26px ${SANS}`, colour: white(0.8), spacing: 0.22 })
  write(pen, '馆藏', 942, 128, { font: `24px ${SANS}`, colour: white(0.6), spacing: 0.1, align: 'right' })
  setLettering(pen, { font: `92px ${SERIF}`, colour: '#f7f1e4' })
  const titleLines = wrapLines(pen, title, 860)
  // The title grows upwards, because its last line has to stay at 1168, above the rule at 1236.
  // Three lines stand at 956, 1062 and 1168.
  writeLines(pen, titleLines, 82, COVER_HEIGHT - 300 - 106 * (titleLines.length - 1), 106)
  fill(pen, white(0.42), [82, COVER_HEIGHT - 232, 220, 2])
  setLettering(pen, { font: `30px ${SANS}`, colour: white(0.74) })
  // Further lines are cut off without a mark. The two that remain stand at 1280 and 1326, inside
  // the frame.
  writeLines(pen, wrapLines(pen, tagline, 860).slice(0, 2), 82, COVER_HEIGHT - 188, 46)
  return pen.canvas
}

export function paintPageEdge() {
  const side = 512
  // At scale 1 a unit is one pixel, so the sheets, one row in three, stay sharp.
  const pen = texCanvas(side, side, 1)
  fill(pen, '#dedacf', [0, 0, side, side])
  for (let row = 0; row < side; row += 3) {
    // The opacity varies between 0.05 and 0.12, so that the sheets don't look evenly ruled.
    fill(pen, brown((0.05 + 0.07 * random()).toFixed(3)), [0, row, side, 1])
    if (random() > 0.6) fill(pen, white(0.16), [0, row + 1, side, 1])
  }
  for (let speck = 0; speck < 9000; speck++) {
    const area: Area = [random() * side, random() * side, 1.2, 1.2]
    fill(pen, random() > 0.5 ? white(0.1) : brown(0.1), area)
  }
  return pen.canvas
}
