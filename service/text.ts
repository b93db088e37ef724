/** Cuts by code points, so that no surrogate pair is split. */
export const firstCharacters = (text: string, count: number) => Array.from(text).slice(0, count).join('')

const segmenter = new Intl.Segmenter('zh', { granularity: 'word' })

/** A long text's first clauses, or as many of its words as have room, on one line of a screen. */
export function labelOf(text: string, most: number): string {
  if (Array.from(text).length <= most) return text
  const clauses = new RegExp(`^.{4,${most}}(?=[，。！？；,.!?;\\n])`, 'su').exec(text)
  if (clauses) return clauses[0]
  let label = ''
  for (const { segment } of segmenter.segment(firstCharacters(text, 2 * most))) {
    if (Array.from(label + segment).length >= most) break
    label += segment
  }
  return `${label || firstCharacters(text, most - 1)}…`
}

/** Cuts by UTF-16 units, as schemas count, and without reading the text. Half a surrogate pair at the cut is dropped. */
export const cutTo = (text: string, most: number) =>
  text.length > most ? text.slice(0, most).replace(/[\ud800-\udbff]$/, '') : text

/** The lines that aren't blank, each trimmed. */
export const filledLines = (text: string) =>
  text
    .split('\n')
    .map((line) => line.trim())
    .filter(Boolean)

/** Where the JSON string that opens at `start` has its closing quote; undefined when it never closes. */
export function closingQuoteOf(json: string, start: number): number | undefined {
  for (let at = json.indexOf('"', start + 1); at !== -1; at = json.indexOf('"', at + 1)) {
    let backslashes = 0
    while (json[at - 1 - backslashes] === '\\') backslashes++
    if (backslashes % 2 === 0) return at
  }
  return undefined
}
