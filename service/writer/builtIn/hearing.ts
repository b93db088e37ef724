import { type Clause, clausesOf, inChinese, personIn } from './clauses.ts'
import {
  aboutYou,
  type Burden,
  burdens,
  cards,
  complaints,
  courtesies,
  doubts,
  events,
  matters,
  type News,
  partings,
  type Reading,
  type Rules,
  signs,
  wishes,
} from './readings.ts'
import { remarks } from './remarks.ts'

/** One thing that the user does with a message. */
export interface Read {
  reading: Reading | 'remark'
  /** The place of its clause within the message; -1 for the whole. */
  clause: number
  /** It speaks of somebody else's trouble, joy or doings. */
  isTheirs: boolean
  /** What it names: a dish, an exam, a title. */
  x?: string
  /** Somebody whom it names. */
  who?: string
  /** What anybody might say to it. */
  replies?: string[]
}

export interface Heard {
  text: string
  clauses: Clause[]
  /** Most telling first. */
  reads: Read[]
}

const isIn =
  <R extends Reading>(rules: Record<R, RegExp>) =>
  (reading: string | undefined): reading is R =>
    reading !== undefined && reading in rules

export const isBurden: (reading: string | undefined) => reading is Burden = isIn({ ...doubts, ...burdens })
export const isNews: (reading: string | undefined) => reading is News = isIn({ ...events, ...matters })
export const isParting = isIn(partings)
export const isSign = isIn(signs)
export const isAboutYou = isIn(aboutYou)
export const isComplaint = isIn(complaints)
export const isWish = isIn(wishes)

/** What is longer has something to say after all. */
const LONGEST_SIGN = 24

/** After these a heavy thing has passed. */
export const lifting = new Set<Read['reading']>([
  'relief',
  'happy',
  'laugh',
  'done',
  'eventGood',
  'joke',
  'game',
  'change',
  'enough',
])

/** "Not so lonely any more" speaks of no loneliness, and who "nearly died" of running is only tired. */
const plainly = (text: string) =>
  text
    .replace(/(差点|直接|当场)(就)?(去世|死(掉|了)?|没命)/g, '好累')
    .replace(/没(有)?喊(累|疼|苦)/g, '')
    .replace(/(白|瞎|多余)担心/g, '好多了')
    .replace(
      /(没那么|没有那么|不再|不怎么|没怎么|[不没])(孤单|孤独|难过|伤心|紧张|累|焦虑|害怕|怕|生气|疼|痛|难受)/g,
      '好多了',
    )

export function hear(message: string): Heard {
  const text = message.replaceAll('\n===\n', '\n').trim()
  const words = inChinese(text)
  const clauses = clausesOf(words).map((clause) =>
    clause.asks ? clause : { ...clause, text: plainly(clause.text) },
  )
  const whole: Clause = { text: words.replace(/\s+/g, ' '), asks: false, isTheirs: false }

  function read(reading: Read['reading'], pattern: RegExp, clause: Clause): Read[] {
    const found = pattern.exec(clause.text)
    if (!found) return []
    const { x, y } = found.groups ?? {}
    const place = clauses.indexOf(clause)
    // "My grandfather fell. He is in hospital": whom it means stands before it
    const named = clauses.slice(0, place + 1).findLast((one) => personIn(one.text))
    const who = personIn(named?.text ?? words)
    return [{ reading, clause: place, isTheirs: clause.isTheirs, x: x ?? y, who }]
  }
  const inAll = (rules: Rules) =>
    Object.entries(rules).flatMap(([reading, pattern]) => read(reading as Reading, pattern, whole))
  /** In the order of the rules, each by the last clause that it fits. */
  const inEach = (rules: Rules, fits: (clause: Clause) => boolean) =>
    Object.entries(rules).flatMap(([reading, pattern]) =>
      clauses
        .filter(fits)
        .flatMap((clause) => read(reading as Reading, pattern, clause))
        .slice(-1),
    )

  const card = inAll(cards)
  if (card.length) return { text, clauses, reads: card }
  const isWished = ({ who, text }: Clause) =>
    who !== 'they' && (who !== 'me' || /想|要|给|该|怎么|吧$|咱/.test(text))
  const isLeaving = ({ who, asks, text }: Clause) =>
    !asks && who !== 'you' && (who !== 'they' || /(找|叫|喊)我|来了|我(先|得|要)?去/.test(text))
  const notOfYou = ({ who }: Clause) => who !== 'you'
  return {
    text,
    clauses,
    reads: [
      ...inAll(complaints),
      ...inEach(doubts, ({ who }) => who !== 'they'),
      ...inEach(wishes, isWished),
      ...inEach(aboutYou, ({ asks, who }) => asks && who !== 'they'),
      ...inEach(partings, isLeaving),
      ...inEach(burdens, notOfYou).sort((one, other) => Number(one.isTheirs) - Number(other.isTheirs)),
      ...(whole.text.length > LONGEST_SIGN ? [] : inAll(signs)),
      ...inEach(courtesies, ({ isTheirs }) => !isTheirs),
      ...inEach(events, notOfYou),
      ...remarks.flatMap(([pattern, replies]) =>
        clauses
          .filter((clause) => notOfYou(clause) || /^你(可|千万)?别/.test(clause.text))
          .flatMap((clause) => read('remark', pattern, clause))
          .slice(-1)
          .map((one) => ({ ...one, replies })),
      ),
      ...inEach(matters, notOfYou),
    ],
  }
}
