import { replaceEnded } from '../../../conversation/chatkit/markup/markup.ts'
import { replyWords, safeImageUrl, typedWords } from '../../../conversation/chatkit/markup/markupRules.ts'
import { isOwnPicture } from '../../../shell/ownPictures.ts'
import type { Quote } from '../groupRecord.ts'

const LONGEST_BUBBLE = 50
const musicTag = /\[music:[^[\]]*\]/g
const link = /https?:\/\/[!-~]*\w/g

export const markdownImage = /!\[([^[\]]*)\]\(([^)]*)\)/g

/** The addresses of a text's pictures that may be loaded without a tap, in order; with `alt` only those of that alternative text. */
export function imagesIn(text: string, alt?: string): string[] {
  const closed = text.slice(0, text.lastIndexOf(')') + 1)
  return Array.from(closed.matchAll(markdownImage))
    .filter(([, words]) => alt === undefined || words === alt)
    .flatMap(([, , address = '']) => safeImageUrl(address.trim()) ?? [])
    .filter(isOwnPicture)
}

/** The text at its own length, with markup blanked out: a mark inside an address ends no sentence. */
function masked(text: string) {
  const blank = (found: string) => '_'.repeat(found.length)
  return replaceEnded(text, markdownImage, ')', blank).replace(musicTag, blank).replace(link, blank)
}

/** Cuts a finished reply at the ends of its sentences, and joins the short ones again. */
export function splitReplyIntoBubbles(text: string, groupNoSplit = false): string[] {
  if (groupNoSplit) return [text]
  const ends = Array.from(masked(text).matchAll(/[。！？?!]/g), ({ index }) => index + 1)
  const pieces = [0, ...ends].map((from, place) => text.slice(from, ends[place]).trim()).filter(Boolean)
  const bubbles: string[] = []
  for (const piece of pieces) {
    const last = bubbles.at(-1)
    if (last && last.length + piece.length <= LONGEST_BUBBLE) bubbles[bubbles.length - 1] = last + piece
    else bubbles.push(piece)
  }
  return bubbles.length ? bubbles : [text]
}

/** A quoted text as one line of words: pictures and songs are named, not spelled out as markup. */
export const quotedWords = ({ name, text }: Quote) => (name === '你' ? typedWords(text) : replyWords(text))
