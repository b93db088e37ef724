import { withoutThoughts } from '../engines/reasoning.ts'

const MOST_BUBBLES = 4

export const spoken = withoutThoughts

/** `spoken` for a stream: gives what may be said of each piece, holding back what may still become a tag. */
export function spokenPieces() {
  let held = ''
  let isReasoning = false
  return (piece: string) => {
    let said = ''
    held += piece
    for (;;) {
      const tag = isReasoning ? '</think>' : '<think>'
      const found = held.indexOf(tag)
      const opening = held.lastIndexOf('<')
      const certain = opening >= 0 && tag.startsWith(held.slice(opening)) ? opening : held.length
      if (!isReasoning) said += held.slice(0, found < 0 ? certain : found)
      held = held.slice(found < 0 ? certain : found + tag.length)
      if (found < 0) return said
      isReasoning = !isReasoning
    }
  }
}

/** The messages of a reply: characters write each on a line of its own. */
export function bubblesOf(reply: string, isUnsplit: boolean): string[] {
  const text = spoken(reply)
  // Code and lists need their lines
  if (/^(```|[ \t\u3000]*([-*]|\d+[.、]) )/m.test(text)) return [text]
  const lines = text
    .split(/\n+/)
    .map((line) => line.trim())
    .filter(Boolean)
  // Only an empty line is drawn as a break
  if (isUnsplit) return lines.length ? [lines.join('\n\n')] : []
  const rest = lines.splice(MOST_BUBBLES - 1)
  return rest.length ? [...lines, rest.join('\n\n')] : lines
}
