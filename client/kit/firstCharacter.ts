const signs = new Intl.Segmenter()

/** The first sign of a name, whole: a flag or a family is one emoji made of several characters. */
export function firstCharacter(name: string): string | undefined {
  const [first] = signs.segment(name.trim())
  return first?.segment
}
