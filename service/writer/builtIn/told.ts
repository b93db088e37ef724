import type { Clause } from './clauses.ts'
import type { Feeling, Time } from './phrases/kinds.ts'
import { toldLists } from './phrases/told/index.ts'

/** An entry of everyday news, with generic replies. */
export interface Told {
  words: RegExp
  feeling: Feeling
  /** Written as in `Manner`; the character adds its own punctuation and a sigh or a cheer. */
  replies: string[]
  /** Matches only clauses about this time; undefined for any time. */
  time?: Time
  /** Whose matter it is. */
  whose: 'mine' | 'theirs' | 'anyones'
  /** It is asked, not told; undefined when it may be either. */
  asks?: boolean
}

const feelings: readonly Feeling[] = ['sad', 'bad', 'good', 'plain']

function toldFrom(entry: string): Told {
  const [head = '', ...replies] = entry.split('\n')
  const [marks = '', words = ''] = head.split(/: (.*)/)
  const has = (mark: string) => marks.split(' ').includes(mark)
  const feeling = feelings.find(has)
  if (!feeling || !words || !replies.length) throw new Error(`No news and replies: ${entry}`)
  const isAnyones = has('anyones') || has('asked') || has('either')
  return {
    words: new RegExp(words, 'i'),
    feeling,
    replies,
    time: has('ahead') ? 'ahead' : has('wished') ? 'wished' : undefined,
    whose: has('theirs') ? 'theirs' : isAnyones ? 'anyones' : 'mine',
    asks: has('either') ? undefined : has('asked'),
  }
}

const weight = { sad: 0, bad: 1, good: 1, plain: 2 }

/** The saddest news are matched first. */
export const everythingTold: Told[] = toldLists
  .flatMap((list) => list.trim().split(/\n{2,}/))
  .map(toldFrom)
  .sort((one, other) => weight[one.feeling] - weight[other.feeling])

/** `about` is a third person under discussion: sad news in a clause without a subject is taken to be theirs. */
function isWhose(
  { whose, feeling }: Told,
  { isTheirs, who, time }: Clause,
  about: string | undefined,
): boolean {
  if (whose === 'anyones') return true
  // "She would like the fish that I make" is her wish
  if (whose === 'mine') return !isTheirs && !(who === 'they' && time === 'wished')
  return isTheirs || (about !== undefined && !who && feeling === 'sad')
}

/** Replies to fresh news don't fit old news, and good news that is still to come isn't celebrated. */
function isWhen({ time: wanted, feeling }: Told, { time, asks }: Clause): boolean {
  if (wanted) return wanted === time || (wanted === 'ahead' && time === 'wished')
  if (asks) return true
  return time === 'once' ? feeling === 'sad' || feeling === 'plain' : time !== 'ahead' || feeling !== 'good'
}

/** Whether this entry can apply to the clause at all, before its words are matched. */
export const mayTell = (clause: Clause, one: Told, about: string | undefined) =>
  (one.asks ?? clause.asks) === clause.asks &&
  (clause.asks || clause.who !== 'you') &&
  isWhose(one, clause, about) &&
  isWhen(one, clause)
