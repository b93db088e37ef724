import { engines } from '../../engines/engines.ts'
import { READ_WIDTH, readTextBoxes, type TextBox } from '../../engines/screenshotReader.ts'
import type { Service } from '../../service.ts'
import { type Message, momentOf, SELF, unreadable } from './readers/conversation.ts'

const prompt =
  '这是一张聊天截图。从上到下逐条抄写气泡里的文字，每条一行：左边的气泡写成“左：内容”，右边的写成“右：内容”，图片写成[图片]。带年份的日期单独一行，写成 2024-03-05 21:30。不要抄状态栏、标题和输入框，不要解释。没有聊天内容时只回答“无”。'

/** Models also number the lines, or set the side in bold. */
const sidedLine = /^(?:\d{1,3}[.、)])?[-* ]{0,4}([左右])[边侧]?(?:\*\*)?[:：](?:\*\*)? ?(.+)/

const clock = /\d{1,2}[:：]\d{2}/
/** Time stamps and the labels of the input bar. */
const interfaceText =
  /^((昨天|今天|星期.|周.|[\d年月日/-]{3,11})? ?([上下中]午|晚上|凌晨)? ?\d{1,2}[:：]\d{2}|发送|按住 ?说话|[<>+×…·.]{1,3})$/
const STATUS_BAR = 60
const TITLE_BAR = 150
const CLEAR_LEAN = 50

/** By how much the left margin exceeds the right one. */
const leanOf = ({ left, right }: TextBox) => left - (READ_WIDTH - right)
const heightOf = (box: TextBox) => box.bottom - box.top

const joined = (one: TextBox, other: TextBox): TextBox => ({
  text: one.text + (/\w$/.test(one.text) && /^\w/.test(other.text) ? ' ' : '') + other.text,
  left: Math.min(one.left, other.left),
  right: Math.max(one.right, other.right),
  top: Math.min(one.top, other.top),
  bottom: Math.max(one.bottom, other.bottom),
})

/** The reader may give one line as two boxes. */
function linesOf(boxes: TextBox[]): TextBox[] {
  const lines: TextBox[] = []
  for (const box of boxes.toSorted((one, other) => one.left - other.left)) {
    const middle = (box.top + box.bottom) / 2
    const index = lines.findIndex(
      ({ top, bottom, right }) => middle > top && middle < bottom && box.left - right < heightOf(box),
    )
    const line = lines[index]
    if (line) lines[index] = joined(line, box)
    else lines.push(box)
  }
  return lines.sort((one, other) => one.top - other.top)
}

/** A wrapped message begins all its lines at the same edge, close below each other. */
function bubblesOf(lines: TextBox[]): TextBox[] {
  const bubbles: TextBox[] = []
  for (const line of lines) {
    const last = bubbles.at(-1)
    const near = heightOf(line) * 0.6
    if (last && line.top - last.bottom < near && Math.abs(line.left - last.left) < near) {
      bubbles[bubbles.length - 1] = joined(last, line)
    } else bubbles.push(line)
  }
  return bubbles
}

/** The text boxes of a screenshot in the form that the vision model is asked for. */
export function sidedLines(boxes: TextBox[]): string {
  const hasBars = boxes.some(({ text, top }) => top < STATUS_BAR && clock.test(text))
  const inChat = boxes.filter(
    ({ text, top }) => text.trim() && (!hasBars || top > TITLE_BAR || momentOf(text)),
  )
  const bubbles = bubblesOf(linesOf(inChat))
  const leftEdge = bubbles.find((bubble) => leanOf(bubble) < -CLEAR_LEAN)?.left
  return bubbles
    .flatMap((bubble) => {
      const { text, left, right } = bubble
      const lean = leanOf(bubble)
      const isNotice = Math.abs(lean) < 20 && right - left < READ_WIDTH / 2
      if (isNotice) return momentOf(text) ? text : []
      // A full-width bubble is nearly centred: it counts as left if it starts where the left bubbles do
      const isRight = Math.abs(lean) < CLEAR_LEAN && leftEdge ? left - leftEdge > 6 : lean > 0
      return interfaceText.test(text) ? [] : `${isRight ? '右' : '左'}：${text}`
    })
    .join('\n')
}

/** The bubbles on the right are the user's, those on the left are `other`'s. */
export async function readScreenshot(
  service: Service,
  {
    account,
    bytes,
    other,
    signal,
  }: { account: number; bytes: Uint8Array; other: string; signal?: AbortSignal },
): Promise<Message[]> {
  const written = await engines(service).look({
    account,
    purpose: 'screenshot',
    prompt,
    pictures: [bytes],
    signal,
    fallback: async () => sidedLines(await readTextBoxes(bytes, signal)),
  })
  const messages: Message[] = []
  let at: number | undefined
  for (const line of written.split('\n')) {
    const [, side, content] = sidedLine.exec(line.trim()) ?? []
    if (content) messages.push({ speaker: side === '右' ? SELF : other, content, at })
    else at = momentOf(line.trim()) ?? at
  }
  if (messages.length === 0) throw unreadable('截图里没有认出聊天内容')
  return messages
}
