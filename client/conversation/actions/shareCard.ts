/*
 * Draws the last messages of a chat onto a canvas and hands the PNG to the native app to save. The
 * layout is separate from the drawing and takes the text measure as a function, so it works
 * without a canvas. Messages are filtered first, then placed from top to bottom, then painted; a
 * failure on the way ends in a toast.
 */
import type { SkillMessage } from '../../../contract/chat/chat.ts'
import { callNative, hasNative } from '../../shell/native/nativeBridge.ts'
import { showToast } from '../../shell/notices/notices.ts'
import { messageWords } from '../chatkit/markup/markupRules.ts'

const WIDTH = 750
const HEIGHT = 1200
const MOST_MESSAGES = 6
const MOST_CHARACTERS = 90
const BUBBLE = { x: 95, width: 560, textWidth: 520, top: 240, bottom: 1040, gap: 26, radius: 18 }
const INK = '#4a3a3a'
const SOFT_INK = '#b08a8a'

function wrap(text: string, widthOf: (line: string) => number) {
  const lines = ['']
  // Array.from splits by code points, so neither the cut at 90 nor a line break can tear an
  // emoji's surrogate pair apart. Empty text still gives one empty line.
  for (const character of Array.from(text).slice(0, MOST_CHARACTERS)) {
    const longer = lines.at(-1) + character
    if (widthOf(longer) > BUBBLE.textWidth) lines.push(character)
    else lines[lines.length - 1] = longer
  }
  return lines
}

/** The bubbles that fit on the card, each with its place and its lines. */
export function layOutBubbles(messages: SkillMessage[], widthOf: (line: string) => number) {
  const bubbles = []
  let y = BUBBLE.top
  for (const message of messages) {
    const isOwn = message.role === 'user'
    const words = messageWords(message)
    // Brackets and other markup signs are stripped from the character's words alone; a person's
    // own words stay as typed.
    const lines = wrap(isOwn ? words : words.replace(/[![\](){}<>]/g, ''), widthOf)
    const height = Math.max(40 * lines.length + 36, 64)
    // Stops at the first bubble that doesn't fit. Skipping it and going on could put a later,
    // shorter message on the card with a hole in the conversation before it.
    if (y + height > BUBBLE.bottom) break
    bubbles.push({ isOwn, lines, y, height })
    y += height + BUBBLE.gap
  }
  return bubbles
}

function drawCard(messages: SkillMessage[], name: string) {
  const canvas = Object.assign(document.createElement('canvas'), { width: WIDTH, height: HEIGHT })
  const pen = canvas.getContext('2d')
  if (!pen) throw new Error('No canvas to draw on')
  const write = (text: string, x: number, y: number, font: string, colour: string) => {
    pen.font = `${font} sans-serif`
    pen.fillStyle = colour
    pen.fillText(text, x, y)
  }

  const ground = pen.createLinearGradient(0, 0, 0, HEIGHT)
  ground.addColorStop(0, '#fff5f7')
  ground.addColorStop(1, '#fce4ec')
  pen.fillStyle = ground
  pen.fillRect(0, 0, WIDTH, HEIGHT)

  pen.textAlign = 'center'
  write(name || 'vu对话', WIDTH / 2, 120, 'bold 44px', INK)
  write(`与 ${name || '角色'} 的聊天记录`, WIDTH / 2, 165, '26px', SOFT_INK)
  write('💬 vu AI · 记录我们的对话', WIDTH / 2, 1140, '24px', '#d8b8c0')

  pen.textAlign = 'left'
  // Lines are measured at 30px but drawn at 28px, which leaves some room at the right edge. The
  // layout is finished before the first bubble is painted, so the fonts set by `write` don't
  // disturb the measuring.
  pen.font = '30px sans-serif'
  const left = BUBBLE.x + 20
  for (const { isOwn, lines, y, height } of layOutBubbles(messages, (line) => pen.measureText(line).width)) {
    pen.fillStyle = isOwn ? '#ffeef2' : '#ffffff'
    pen.beginPath()
    // Where the canvas has no roundRect, the bubbles get square corners.
    if (pen.roundRect) pen.roundRect(BUBBLE.x, y, BUBBLE.width, height, BUBBLE.radius)
    else pen.rect(BUBBLE.x, y, BUBBLE.width, height)
    pen.fill()
    write(isOwn ? '你' : name || '角色', left, y + 28, '22px', isOwn ? '#e88a9e' : SOFT_INK)
    // The sixth line has its baseline at y + 258, inside the bubble's height of 276. A change to
    // the line step must keep to the height that layOutBubbles reckons.
    for (const [place, line] of lines.entries()) write(line, left, y + 68 + 38 * place, '28px', INK)
  }
  return canvas.toDataURL('image/png')
}

/** Saves the last exchanges as a picture. */
export function shareChatCard(messages: SkillMessage[], name: string) {
  // Voice and empty messages are dropped before the cut, so they don't use up any of the six
  // places.
  const shared = messages.filter(({ type, content }) => type !== 'voice' && content).slice(-MOST_MESSAGES)
  if (!shared.length) return showToast('还没有可分享的对话', 'error')
  try {
    const picture = drawCard(shared, name)
    if (hasNative('saveImageBase64')) callNative('saveImageBase64', picture, `vu分享_${Date.now()}.png`)
    else showToast('当前环境不支持保存')
  } catch (failure) {
    console.error('[chat] share card', failure)
    showToast('生成分享卡失败', 'error')
  }
}
