// The picture by which a story is shared. It leaves the app, so its colours don't follow the theme.
import type { StoryRecord } from '../../../contract/play/story.ts'
import { firstCharacters } from '../../kit/firstCharacter.ts'
import { wrapLines } from '../book/painting.ts'

const WIDTH = 1080
const HEIGHT = 1440
const LEFT = 90
const TEXT_WIDTH = 900
const MOST_LINES = 12

/** A PNG data URL. Throws where the platform can't draw. */
export function shareCardOf({ title, progress, state, turns }: StoryRecord) {
  // The size is set before drawing because changing a canvas's width or height clears it and
  // resets the pen.
  const canvas = Object.assign(document.createElement('canvas'), { width: WIDTH, height: HEIGHT })
  const pen = canvas.getContext('2d')
  if (!pen) throw new Error('No 2D canvas')

  // Runs corner to corner, from top left to bottom right.
  const ground = pen.createLinearGradient(0, 0, WIDTH, HEIGHT)
  ground.addColorStop(0, '#373737')
  ground.addColorStop(0.55, '#242424')
  ground.addColorStop(1, '#131313')
  pen.fillStyle = ground
  pen.fillRect(0, 0, WIDTH, HEIGHT)

  pen.strokeStyle = 'rgba(193, 193, 193, .45)'
  pen.lineWidth = 3
  pen.beginPath()
  pen.moveTo(LEFT, 178)
  pen.lineTo(172, 178)
  pen.stroke()

  // Sets colour and font together for the text calls that follow, until the next call.
  const setType = (colour: string, font: string) => {
    pen.fillStyle = colour
    pen.font = `${font} sans-serif`
  }
  pen.textAlign = 'left'
  setType('rgba(255, 255, 255, .55)', '600 30px')
  pen.fillText(firstCharacters(title || '故事', 16), LEFT, 236)
  setType('#FFFFFF', '700 76px')
  // A missing chapter or chapter 0 is shown as 1.
  pen.fillText(`第 ${progress?.chapter || 1} 章`, LEFT, 352)
  if (state?.chapter_title) {
    setType('rgba(193, 193, 193, .95)', '600 54px')
    pen.fillText(firstCharacters(state.chapter_title, 12), LEFT, 434)
  }

  setType('rgba(255, 255, 255, .84)', '400 36px')
  // The newest narration turn, skipping later turns of other roles; without one, or with an empty
  // one, the fixed sentence stands in.
  const excerpt = turns.findLast(({ role }) => role === 'narration')?.text || '故事刚刚开始。'
  // Lines are measured with the pen's current font, so the 36px type has to be set before this.
  const lines = wrapLines(pen, firstCharacters(excerpt, 240), TEXT_WIDTH)
  // Baselines are 62 apart from 540 on: the twelfth line sits at 540 + 62 × 11 = 1222, clear of
  // the footer at 1354. Further lines are dropped.
  for (const [index, line] of lines.slice(0, MOST_LINES).entries()) pen.fillText(line, LEFT, 540 + 62 * index)

  setType('rgba(255, 255, 255, .32)', '400 26px')
  pen.fillText('vu · 故事模式', LEFT, 1354)
  return canvas.toDataURL('image/png')
}
