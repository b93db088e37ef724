import type { Scene } from '../scene.ts'

export type Slots = Record<string, string | undefined>

const linesOf = (text: string) => text.split('\n').filter((line) => line.trim())

/** The longest stretch of a line that is always said the same way: by it a line is known again. */
function markOf(line: string): string {
  const [mark = ''] = line.split(/\||\{\w+\}/).sort((one, other) => other.length - one.length)
  return mark.trim()
}

/** Chooses among lines so that the character doesn't repeat itself. */
export function phrasebook({ lines, userName, random }: Scene) {
  const said = lines.filter(({ role }) => role === 'assistant').map(({ content }) => content)
  /** How long ago something was said, in messages; Infinity for never. */
  const lastSaid = (words: string) => {
    const place = said.findLastIndex((text) => (words.length < 5 ? text === words : text.includes(words)))
    return place < 0 ? Number.POSITIVE_INFINITY : said.length - place
  }
  // Someone who is called by name in every message feels sold to
  const name = userName && lastSaid(userName) > 8 ? userName : undefined

  const pick = <T>(from: readonly T[]): T | undefined => from[Math.floor(random() * from.length)]

  /** The line that was said least recently; any of those never said. */
  function freshest(from: readonly string[]): string | undefined {
    const ages = from.map((line) => lastSaid(markOf(line)))
    const oldest = Math.max(...ages)
    return pick(from.filter((_, place) => ages[place] === oldest))
  }

  return {
    lastSaid,
    /** The character has named something since a moment. */
    hasNamed: (words: string, since: number) =>
      lines.some(({ role, content, at }) => role === 'assistant' && at >= since && content.includes(words)),
    pick,
    chance: (share: number) => random() < share,
    fresh: (from: readonly string[]) =>
      from.filter((line) => lastSaid(markOf(line)) === Number.POSITIVE_INFINITY),
    /** One of the lines with its slots filled; undefined when no line has all its words. */
    say(text: string | readonly string[], slots: Slots = {}): string | undefined {
      const known: Slots = { name, ...slots }
      const possible = (typeof text === 'string' ? linesOf(text) : text).filter((line) =>
        [...line.matchAll(/\{(\w+)\}/g)].every(([, slot = '']) => known[slot]),
      )
      // What the user has just named is worth taking up
      const taking = possible.filter((line) => /\{(x|said)\}/.test(line))
      const from = taking.length && random() < 0.6 ? taking : possible
      return freshest(from)
        ?.replaceAll('|', '\n')
        .replace(/\{(\w+)\}/g, (_, slot: string) => known[slot] ?? '')
    },
  }
}

export type Phrasebook = ReturnType<typeof phrasebook>
