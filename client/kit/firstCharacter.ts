const segmenter = new Intl.Segmenter()

/** The first visible character of a name; a flag or family emoji of several code points stays whole. */
export function firstCharacter(name: string): string | undefined {
  const [first] = segmenter.segment(name.trim())
  return first?.segment
}

/** Cuts by code points, so that no surrogate pair is split. */
export const firstCharacters = (text: string, count: number) => Array.from(text).slice(0, count).join('')
