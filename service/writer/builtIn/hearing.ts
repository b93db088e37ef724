import { type Clause, clausesOf, clipped, coreOf, inChinese, personIn } from './clauses.ts'
import { feelingOf, isDenied, isHeavy, isSupposed } from './feeling.ts'
import type { Feeling } from './phrases/kinds.ts'
import {
  aboutYou,
  type Burden,
  bonds,
  burdens,
  cards,
  complaints,
  courtesies,
  doubts,
  events,
  feelings,
  matters,
  type News,
  onlyWhen,
  partings,
  type Reading,
  type Rules,
  signs,
  teases,
  wishes,
} from './phrases/readings.ts'
import { everythingTold, mayTell, type Told } from './told.ts'

/** One intent recognised in a message. */
export interface Read {
  reading: Reading | 'told'
  /** The place of its clause within the message; -1 for the whole. */
  clause: number
  /** It speaks of somebody else's trouble, joy or doings. */
  isTheirs: boolean
  /** What it names: a dish, an exam, a title. */
  x?: string
  /** Somebody whom it names. */
  who?: string
  /** The matching entry of everyday news, with its generic replies. */
  told?: Told
}

export interface Heard {
  text: string
  clauses: Clause[]
  /** The most relevant first. */
  reads: Read[]
  /** How it feels to the user; undefined when its words don't tell. */
  feeling?: Feeling
  /** Somebody else whom it speaks of, named in it or before. */
  about?: string
}

const isIn =
  <R extends Reading>(rules: Record<R, RegExp>) =>
  (reading: string | undefined): reading is R =>
    reading !== undefined && reading in rules

export const isBurden: (reading: string | undefined) => reading is Burden = isIn({ ...doubts, ...burdens })
export const isNews: (reading: string | undefined) => reading is News = isIn({ ...events, ...matters })
export const isParting = isIn(partings)
export const isAcknowledgement = isIn(signs)
export const isAboutYou = isIn(aboutYou)
export const isComplaint = isIn(complaints)
export const isWish = isIn(wishes)

/** A longer message is never a mere acknowledgement. */
const LONGEST_SIGN = 24

/** A match counts only if it covers enough of its clause; anything shorter is a passing mention. */
export const isPoint = (words: string | undefined, clause: string) =>
  words !== undefined && words.length >= coreOf(clause).length * 0.3

/** Intents that end a trouble. */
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

/** Negations and figures of speech don't count: "not so lonely any more", "nearly died" of running. */
const plainly = (text: string) =>
  text
    .replace(/(差点|直接|当场)(就)?(去世|死(掉|了)?|没命)/g, '好累')
    .replace(/没(有)?喊(累|疼|苦)/g, '')
    .replace(/(白|瞎|多余)担心了?/g, '好多了')
    .replace(
      /(没那么|没有那么|不再|不怎么|没怎么|[不没])(孤单|孤独|难过|伤心|紧张|累|焦虑|害怕|怕|生气|疼|痛|难受)了/g,
      '好多了',
    )

/** A third person stays the subject until another is named: "我爸住院了", then "明天手术". */
function aboutWhom(clauses: Clause[], words: string, carried: string | undefined): string | undefined {
  if (clauses.some(({ who }) => who === 'you')) return
  const named = clauses.some(({ isTheirs }) => isTheirs) ? personIn(words) : undefined
  return named && !(carried && /^[他她]$/.test(named)) ? named : carried
}

/**
 * Sorts by relevance: bad news first, unless it has since been resolved; then later clauses, which usually carry the
 * point.
 */
function weighed(reads: Read[]): Read[] {
  const cameRight = reads.findLast(({ told }) => told?.feeling === 'good')?.clause ?? -1
  const hurts = ({ told, clause }: Read) => Number(told?.feeling === 'sad' && clause >= cameRight)
  return reads.sort((one, other) => hurts(other) - hurts(one) || other.clause - one.clause)
}

export function hear(message: string, before?: Heard): Heard {
  const sent = clipped(message).replaceAll('\n===\n', '\n').trim()
  const words = inChinese(sent)
  const text = /\p{Script=Han}/u.test(sent) ? words : sent
  const clauses = clausesOf(words, before?.clauses.at(-1)).map((clause) =>
    clause.asks ? clause : { ...clause, text: plainly(clause.text) },
  )
  const whole: Clause = { text: words.replace(/\s+/g, ' '), asks: false, isTheirs: false }
  const about = aboutWhom(clauses, words, before?.about)

  /** A trouble that was avoided counts as relief. */
  let isSpared = false

  function read(reading: Read['reading'], pattern: RegExp, clause: Clause, told?: Told): Read[] {
    const found = pattern.exec(clause.text)
    if (!found) return []
    const isPassing = !clause.asks && !isPoint(found[0], clause.text)
    // A kind word to somebody who cries is no good news
    if (told?.feeling === 'good' && isHeavy(feelingOf(clause.text))) return []
    if (isPassing && (told || (isNews(reading) && !feelings[reading]))) return []
    if (!clause.asks && (told || isBurden(reading) || isNews(reading))) {
      const lead = clause.text.slice(0, found.index)
      // "Even for the first place he only nodded": coming first isn't the news
      if (/^.{0,3}[也都](就|只|不|没)/.test(clause.text.slice(found.index + found[0].length))) return []
      if (isDenied(lead)) {
        // "Don't be angry" is a request, not an avoided trouble
        isSpared ||= !/别$|差点(就)?$/.test(lead) && isHeavy(told?.feeling ?? feelings[reading as Reading])
        return []
      }
      if (!told?.time && told?.feeling !== 'plain' && isSupposed(lead)) return []
    }
    const { x, y } = found.groups ?? {}
    const place = clauses.indexOf(clause)
    // "My grandfather fell. He is in hospital": the person is named in an earlier clause
    const named = clauses.slice(0, place + 1).findLast((one) => personIn(one.text))
    const who = personIn(named?.text ?? words) ?? before?.about
    return [{ reading, clause: place, isTheirs: clause.isTheirs, x: x ?? y, who }]
  }

  const inAll = (rules: Rules) =>
    Object.entries(rules).flatMap(([reading, pattern]) => read(reading as Reading, pattern, whole))
  /** The last clause that matches each rule, since later clauses usually carry the point. */
  const inEach = (rules: Rules, fits: (clause: Clause) => boolean = () => true) =>
    Object.entries(rules).flatMap(([name, pattern]) => {
      const reading = name as Reading
      const when = onlyWhen[reading]
      return clauses
        .filter((clause) => fits(clause) && (!when || when.includes(clause.time ?? 'now')))
        .flatMap((clause) => read(reading, pattern, clause))
        .slice(-1)
    })
  const told = (asks: boolean) =>
    weighed(
      everythingTold.flatMap((one) =>
        clauses
          .filter((clause) => clause.asks === asks && mayTell(clause, one, about))
          .flatMap((clause) => read('told', one.words, clause, one))
          .slice(-1)
          .map((found) => ({ ...found, told: one })),
      ),
    )

  const card = inAll(cards)
  if (card.length) return { text, clauses, reads: card }
  const isWished = ({ who, text }: Clause) =>
    who !== 'they' && (who !== 'me' || /想|要|给|该|怎么|什么|吧$|咱/.test(text))
  const isLeaving = ({ who, asks, text }: Clause) =>
    !asks && who !== 'you' && (who !== 'they' || /^等|(找|叫|喊)我|来(电话)?了|我(先|得|要)?去/.test(text))
  const notOfYou = ({ who }: Clause) => who !== 'you'
  let reads = [
    // "He says all of them suit me. Couldn't care less" is about him
    ...(before?.clauses.at(-1)?.who === 'they' && !words.includes('你') ? [] : inAll(complaints)),
    ...inAll(teases),
    ...told(true),
    ...inEach(doubts, ({ who }) => who !== 'they'),
    ...inEach(wishes, isWished),
    // "Doesn't he love me any more?" isn't about the character
    ...inEach(aboutYou, ({ asks, who }) => asks && who !== 'they' && (who === 'you' || !about)),
    ...inEach(partings, isLeaving),
    ...inEach(bonds, ({ isTheirs }) => !isTheirs),
    ...told(false),
    ...inEach(burdens, notOfYou).sort((one, other) => Number(one.isTheirs) - Number(other.isTheirs)),
    ...(whole.text.length > LONGEST_SIGN ? [] : inAll(signs)),
    ...inEach(courtesies, ({ isTheirs }) => !isTheirs),
    ...inEach(events, notOfYou),
    ...inEach(matters, (clause) => notOfYou(clause) && !isHeavy(feelingOf(clause.text))),
  ]
  // "Never mind, it was a lovely day"
  if (feelingOf(words) === 'good')
    reads = reads.filter(({ reading }) => reading !== 'enough' && reading !== 'giveUp')
  if (isSpared) reads.push({ reading: 'relief', clause: -1, isTheirs: false })
  const first = reads[0]
  const feeling = first && (first.told?.feeling ?? feelings[first.reading as Reading])
  return {
    text,
    clauses,
    reads,
    feeling:
      feeling ??
      feelingOf(clauses.flatMap(({ text, who, asks }) => (asks && who === 'you' ? [] : text)).join('，')),
    about,
  }
}
