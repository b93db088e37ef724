/** Missing in some browsers that run everything else. */
const { Segmenter } = Intl as Partial<typeof Intl>
const segmenter = Segmenter && new Segmenter()

/** The first visible character of a name; a flag or family emoji of several code points stays whole. */
export function firstCharacter(name: string): string | undefined {
  const text = name.trim()
  const [first] = segmenter ? Array.from(segmenter.segment(text), ({ segment }) => segment) : text
  return first
}

/** Cuts by code points, so that no surrogate pair is split. */
export const firstCharacters = (text: string, count: number) => Array.from(text).slice(0, count).join('')
