export const MOST_BUBBLES = 3

const enders = /[。！？!?…]+/
const sentence = /[^。！？!?…]+[。！？!?…]*/g

/** Code, song tags, picture markers, pictures, links and addresses, also when their end hasn't arrived yet. */
const markup =
  /```[\s\S]*?(?:```|$)|`[^`\n]*`|!?\[(?:music:|IMG)[^\]]*\]?|!?\[[^[\]]*\]\([^)]*\)?|https?:\/\/[!-~]*/g
/** What may still turn out to be markup. */
const begunMarkup = /(?:!?\[[^[\]]*\]?|`[^`\n]*)$/

const blank = (found: string) => 'x'.repeat(found.length)

/** The text at the same length, with no sentence end and no line break inside its markup. */
const masked = (text: string) => text.replace(markup, blank)

/** Splits off the sentences of a growing reply that are surely complete, `most` of them at most. */
export function takeFinishedSentences(pending: string, most: number) {
  const sentences: string[] = []
  let rest = pending
  while (sentences.length < most) {
    const end = enders.exec(masked(rest).replace(begunMarkup, blank))
    if (!end) break
    const cut = end.index + end[0].length
    if (!rest.slice(cut).trim()) break // More closing punctuation may follow
    sentences.push(rest.slice(0, cut).trim())
    rest = rest.slice(cut)
  }
  return { sentences, rest }
}

/** A sentence for each bubble, or even groups of sentences when there are more than `limit`. */
export function splitReplyIntoBubbles(reply: string, limit = MOST_BUBBLES): string[] {
  const text = reply.trim()
  if (!text) return []
  const sentences = Array.from(masked(text).matchAll(/[^\n]+/g))
    .flatMap((line) =>
      Array.from(line[0].matchAll(sentence), ({ 0: found, index }) =>
        text.slice(line.index + index, line.index + index + found.length).trim(),
      ),
    )
    .filter(Boolean)
  if (sentences.length === 0) return [text]
  const size = Math.ceil(sentences.length / limit)
  return Array.from({ length: Math.ceil(sentences.length / size) }, (_, bubble) =>
    sentences.slice(bubble * size, (bubble + 1) * size).join(''),
  )
}
