import { LONGEST_CALL_TURN } from '../../../../contract/chat/speech.ts'
import { cutAfterSentences, withoutEmoji, withoutMarkup, withoutMedia } from '../spokenText.ts'

const LONGEST_OPEN_SENTENCE = 40

/** A whole reply as it is shown and spoken in a call. */
export const cleanCallText = (text: string) => withoutEmoji(withoutMedia(text)).replace(/\s+/g, ' ').trim()

function joinUntil(pieces: string[], isEnough: (text: string) => boolean): string[] {
  const joined: string[] = []
  let open = ''
  for (const piece of pieces) {
    open += piece
    if (!isEnough(open.trim())) continue
    joined.push(open.trim())
    open = ''
  }
  return open.trim() ? [...joined, open.trim()] : joined
}

/** Very short sentences are joined to the next, since every request leaves a small gap. */
export function splitSpeechSegments(text: string): string[] {
  const sentences = joinUntil(cutAfterSentences(text), ({ length }) => length >= 8)
  return joinUntil(sentences, (joined) => joined.length >= 16 || /[。！？…]$/.test(joined))
}

/** As many of the segments as one turn may speak. */
export function withinTurn(segments: string[]): string[] {
  let left = LONGEST_CALL_TURN
  return segments.flatMap((segment) => {
    const kept = segment.slice(0, left)
    left -= kept.length
    return kept || []
  })
}

/** Markup or a link at the end of streamed text that may still be growing. */
const unfinished =
  /(?:!|!?\[[^[\]]{0,2000}(?:\](?:\([^()]{0,2000})?)?|(?:https?:|\/api\/)[!-~]{0,2000}|h(?:t(?:t(?:ps?)?)?)?)$/

/** The sentences of streamed text that are complete, and the rest that waits for more. */
export function splitStreamSentences(buffer: string) {
  // Addresses hold "!" and "?" and are longer than any sentence: they are held back until they can be taken out whole
  const text = withoutMarkup(buffer)
  const held = unfinished.exec(text)?.[0] ?? ''
  const pieces = cutAfterSentences(withoutMedia(text.slice(0, text.length - held.length)))
  const open = (pieces.at(-1)?.length ?? 0) < LONGEST_OPEN_SENTENCE ? (pieces.pop() ?? '') : ''
  return { complete: pieces.map((piece) => piece.trim()).filter(Boolean), rest: open + held }
}
