import type { SkillMessage } from '../../../contract/chat/chat.ts'
import { replaceEnded } from '../chatkit/markup/markup.ts'

const MOST_PIECES = 5
const LONGEST_PIECE = 32
const emojiOrBlank = /[\u{1F300}-\u{1FAFF}\u{2600}-\u{27BF}]|\uFE0F|\s/gu

/** What the user typed, as it is sent: no blanks at the end of lines, at most one empty line in a row. */
export const tidyInput = (text: string) =>
  text
    .split('\n')
    .map((line) => line.trimEnd())
    .join('\n')
    .replace(/\n{3,}/g, '\n\n')
    .trim()

export const withoutVoiceMarks = (text: string) => text.replaceAll('[VOICE]', '')

/** Where to split a sentence that is too long for a bubble: after a punctuation mark, else at the limit. */
function cutOf(sentence: string): number {
  for (const mark of ['，', '、', '；']) {
    const place = sentence.lastIndexOf(mark, LONGEST_PIECE - 1)
    if (place > 8) return place + 1
  }
  return LONGEST_PIECE
}

const isPlainCjk = (text: string) => /^[\u3000-\u9fff]*$/.test(text.replace(emojiOrBlank, ''))

/** Cuts a reply into the texts of bubbles, as people send them: sentence by sentence, five at most. */
export function splitReplyText(text: string): string[] {
  const whole = text.trim()
  if (!whole) return []
  const pieces: string[] = []
  for (const sentence of whole.match(/[^。！？!?…\n]+[。！？!?…]*/g) ?? [whole]) {
    let rest = sentence.trim()
    while (rest.length > LONGEST_PIECE) {
      const cut = cutOf(rest)
      pieces.push(rest.slice(0, cut).trim())
      rest = rest.slice(cut).trim()
    }
    if (!rest) continue
    const last = pieces.at(-1)
    if (last !== undefined && rest.length <= 4 && !isPlainCjk(rest)) pieces[pieces.length - 1] = last + rest
    else pieces.push(rest)
  }
  return pieces.slice(0, MOST_PIECES)
}

/** The bubbles of a reply that couldn't be read from the history. The last one holds all that is left. */
export function bubblesOf(text: string, isWhole: boolean): string[] {
  const pieces = isWhole ? [] : splitReplyText(text)
  if (pieces.length < 2) return [text]
  const shown = pieces.slice(0, -1)
  let end = 0
  for (const piece of shown) end = placeBehind(text, piece, end)
  return [...shown, text.slice(end).trim()]
}

/** Where a piece ends in the text. Pieces may have lost blanks and line breaks between sentences. */
function placeBehind(text: string, piece: string, from: number): number {
  let at = from
  for (const char of piece.replace(/\s/g, '')) at = text.indexOf(char, at) + char.length
  return at
}

/** Takes the markdown pictures named "img" out of the text and into the list of pictures. */
export function liftImageMarkup(message: SkillMessage): SkillMessage {
  if (!message.content || message.images?.length) return message
  const images: string[] = []
  const content = replaceEnded(message.content, /!\[img\]\(([^)]+)\)/g, ')', (_, address = '') => {
    images.push(address)
    return ''
  })
  return images.length ? { ...message, images, content: content.trim() } : message
}

/** Gives every further picture of a message an entry of its own. */
export function splitImageMessages(messages: SkillMessage[]): SkillMessage[] {
  return messages.flatMap((message) => {
    const { images = [] } = message
    if (images.length < 2) return [message]
    const others = images.slice(1).map((image) => ({ ...message, content: '', images: [image] }))
    return [{ ...message, images: images.slice(0, 1) }, ...others]
  })
}
