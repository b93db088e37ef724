import { pickIfAny, seededRandom } from '../../random.ts'
import type { Scene } from '../scene.ts'
import { isHeavy } from './feeling.ts'
import type { Feeling } from './phrases/kinds.ts'
import type { Manner } from './phrases/manner.ts'

type Slots = Record<string, string | undefined>

/** Applies the character's own sentence endings to a generic line. */
export function inOwnStyle(line: string, { stops, graveStops }: Manner, feeling?: Feeling): string {
  const [within, last] = isHeavy(feeling) ? graveStops : stops
  const written = (bubble: string) =>
    bubble.replace(/。$/, '').replaceAll('。', within) + (bubble.endsWith('。') ? last : '')
  return line.split('|').map(written).join('|')
}

/** The lines of a text that has one reply on each. */
export const linesOf = (text: string) => text.split('\n').filter((line) => line.trim())

/** A line's longest fixed part, by which it is recognised in the history. */
function markOf(line: string): string {
  const [mark = ''] = line.split(/\||\{\w+\}/).sort((one, other) => other.length - one.length)
  return mark.trim()
}

export const asksSomething = (text: string) => /[？?][^\n]{0,3}$|(什么|了没|没有|怎么样)[！!]+$/.test(text)

/** At most `MOST_QUESTIONS` of the last `LOOK_BACK` messages may be questions. */
const LOOK_BACK = 7
const MOST_QUESTIONS = 2

/** Chooses among lines so that the character doesn't repeat itself. */
export function phrasebook({ lines, userName, random }: Scene, manner: Manner) {
  const said = lines.filter(({ role }) => role === 'assistant').map(({ content }) => content)
  /** How long ago something was said, in messages; Infinity for never. */
  const lastSaid = (words: string) => {
    const place = said.findLastIndex((text) => (words.length < 5 ? text === words : text.includes(words)))
    return place < 0 ? Number.POSITIVE_INFINITY : said.length - place
  }
  // The user's name is used sparingly, or it sounds like a sales pitch
  const name = userName && lastSaid(userName) > 8 ? userName : undefined
  const hasBeenToldOff = lines
    .slice(-24)
    .some(({ role, content }) => role === 'user' && /别(再|老|一直)?问|[老总]是?(在)?问|查户口/.test(content))
  const mayAsk = !hasBeenToldOff && said.slice(-LOOK_BACK).filter(asksSomething).length < MOST_QUESTIONS

  const pick = <T>(from: readonly T[]) => pickIfAny(from, random)

  /** The least recently used line; among unused ones it favours those that echo the user's words. */
  function freshest(from: readonly string[]): string | undefined {
    const ages = from.map((line) => lastSaid(markOf(line)))
    const oldest = Math.max(...ages)
    const free = from.filter((_, place) => ages[place] === oldest)
    const taking = free.filter((line) => /\{(x|who)\}/.test(line))
    return pick(taking.length && random() < 0.5 ? taking : free)
  }

  /** The lines whose slots can all be filled. */
  const possible = (text: string | readonly string[], slots: Slots) =>
    (typeof text === 'string' ? linesOf(text) : text).filter((line) =>
      [...line.matchAll(/\{(\w+)\}/g)].every(([, slot = '']) => slots[slot]),
    )
  const filled = (line: string | undefined, slots: Slots) =>
    line?.replaceAll('|', '\n').replace(/\{(\w+)\}/g, (_, slot: string) => slots[slot] ?? '')

  return {
    lastSaid,
    mayAsk,
    /** Whether the character has said these words since the given time. */
    hasNamed: (words: string, since: number) =>
      lines.some(({ role, content, at }) => role === 'assistant' && at >= since && content.includes(words)),
    pick,
    chance: (share: number) => random() < share,
    fresh: (from: readonly string[]) =>
      from.filter((line) => lastSaid(markOf(line)) === Number.POSITIVE_INFINITY),
    /** One of the lines with its slots filled; undefined when no line has all its words. */
    say(text: string | readonly string[], slots: Slots = {}): string | undefined {
      const known: Slots = { name, ...slots }
      const all = possible(text, known)
      const statements = mayAsk ? all : all.filter((line) => !asksSomething(line))
      // One question too many is better than a repeated line
      const from = statements.some((line) => lastSaid(markOf(line)) > 20) ? statements : all
      return filled(freshest(from), known)
    },
    /** Like `say`, but returns nothing rather than a recently used line. */
    sayAnew(text: string, slots: Slots = {}): string | undefined {
      const fresh = possible(text, { name, ...slots }).filter((line) => lastSaid(markOf(line)) > 16)
      return fresh.length ? this.say(fresh, slots) : undefined
    },
    /** A generic remark in this character's style; undefined when all were used recently. */
    remark(lines: readonly string[], slots: Slots = {}, feeling?: Feeling): string | undefined {
      const fresh = lines
        .map((line) => inOwnStyle(line, manner, feeling))
        .filter((line) => lastSaid(markOf(line)) > 24)
      const remark = fresh.length ? this.say(fresh, slots) : undefined
      const leads = feeling && manner.leads[feeling]
      if (!remark || !leads || random() >= manner.leadsOften) return remark
      // Not before every sentence, or the interjection loses its effect
      const lead = this.sayAnew(leads)
      return lead && lead[0] !== remark[0] ? `${lead}\n${remark}` : remark
    },
    /** Always picks the same line for the same `name`. */
    sayAgain: (text: string, name: string) => {
      const all = possible(text, {})
      return filled(all[Math.floor(seededRandom(name)() * all.length)], {})
    },
    /** A short line, to which something else can be added. */
    brief(text: string, slots: Slots = {}): string | undefined {
      const short = possible(text, slots).filter((line) => !line.includes('|') && !asksSomething(line))
      return filled(freshest(short), slots)
    },
  }
}

export type Phrasebook = ReturnType<typeof phrasebook>
