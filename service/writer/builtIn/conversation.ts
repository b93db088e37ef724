import { interventionFor } from '../safety.ts'
import type { Line, Scene } from '../scene.ts'
import { clipped, personIn, pronounIn } from './clauses.ts'
import {
  type Heard,
  hear,
  isAcknowledgement,
  isBurden,
  isNews,
  isWish,
  lifting,
  type Read,
} from './hearing.ts'
import { riddles } from './phrases/games.ts'
import type { Feeling } from './phrases/kinds.ts'
import type { Opener } from './phrases/manner.ts'
import type { Burden, News } from './phrases/readings.ts'
import { grief } from './phrases/subjects/heavy.ts'
import { subjectOf, type TalkedOf } from './subjectOf.ts'
import type { Talker } from './talker.ts'

/** The state of the conversation when the user's last message arrives. */
export interface Situation {
  heard: Heard
  /** What the character said before it, as one text. */
  lastReply: string
  /** How often the user has just said the same, this time included. */
  times: number
  /** How many messages in a row were mere acknowledgements. */
  signs: number
  /** What the user has been talking about in the messages before this one. */
  topic?: News
  /** The mood of the user's recent messages. */
  mood?: Feeling
  /** The subject that the user has stayed on for a while. */
  subject?: TalkedOf
  /** The user recently said something painful and hasn't moved on. */
  isUpset: boolean
  /** In one of the last messages the user has spoken of hurting themselves. */
  isAtRisk: boolean
  /** The trouble that the user mentioned recently. */
  burden?: Burden
  /** The character's opening question, while it is unanswered. */
  opener?: Opener
  /** The user's last request, which the next message may refine. */
  wish?: Read['reading']
  /** The story that the character told last, within its last few replies. */
  story?: { nextPart?: string; isRecent: boolean }
  riddle?: { answer: string; accepted: RegExp; guesses: number }
}

/** Troubles that last longer than a message or two. */
const lasting = new Set<Burden>(['grief', 'breakup', 'lonely', 'selfDoubt', 'lost', 'homesick', 'kidsAway'])

interface Turn {
  role: Line['role']
  text: string
  at: number
}

/** The conversation as turns: what one side said until the other spoke. */
function turnsOf(lines: Line[]): Turn[] {
  const turns: Turn[] = []
  for (const { role, content, at } of lines) {
    const last = turns.at(-1)
    if (last?.role === role) last.text += `\n${content}`
    else turns.push({ role, text: content, at })
  }
  return turns
}

/** After a pause this long the conversation starts afresh. */
const SITTING = 2 * 3600_000

/** Interprets each message in the context of the one before it. */
function hearAll(messages: Turn[], now: number): Heard[] {
  const heard: Heard[] = []
  for (const { text, at } of messages) if (now - at < SITTING) heard.push(hear(text, heard.at(-1)))
  return heard
}

const plain = (part: string) => part.replaceAll('|', '\n')

function openStory(replies: string[], stories: string[][]): Situation['story'] {
  const recent = replies.slice(-5)
  for (const [age, reply] of recent.toReversed().entries()) {
    for (const parts of stories) {
      const told = parts.findLastIndex((part) => reply.includes(plain(part)))
      if (told >= 0) return { nextPart: parts[told + 1], isRecent: age === 0 }
    }
  }
}

function openRiddle(turns: ReturnType<typeof turnsOf>): Situation['riddle'] {
  const recent = turns.slice(-8)
  const asked = recent.findLastIndex(
    ({ role, text }) => role === 'assistant' && riddles.some(([question]) => text.includes(question)),
  )
  const [, answer, accepted] = riddles.find(([question]) => recent[asked]?.text.includes(question)) ?? []
  if (!answer || !accepted) return
  const since = recent.slice(asked + 1)
  if (since.some(({ role, text }) => role === 'assistant' && text.includes(answer))) return
  return { answer, accepted, guesses: since.filter(({ role }) => role === 'user').length }
}

/** For this many messages after something sad, neutral messages count as part of it. */
const SORE = 3

/** The user has changed the subject. */
const hasMovedOn = (messages: Heard[]) =>
  messages
    .flatMap(({ reads }) => reads.slice(0, 1))
    .some(({ reading, told }) => lifting.has(reading) || (told && told.feeling !== 'sad') || isNews(reading))

/** The user's last trouble, unless something has resolved it since. */
function burdenIn(messages: Heard[]): Burden | undefined {
  const mine = messages.map(({ reads }) =>
    reads
      .slice(0, 1)
      .flatMap(({ reading, isTheirs }) =>
        isBurden(reading) && !isTheirs && lasting.has(reading) ? reading : [],
      ),
  )
  const last = mine.findLastIndex((burdens) => burdens.length > 0)
  return hasMovedOn(messages.slice(last + 1)) ? undefined : mine[last]?.[0]
}

function isUpset(messages: Heard[]): boolean {
  const last = messages.findLastIndex(({ feeling }) => feeling === 'sad')
  return last >= 0 && !hasMovedOn(messages.slice(last + 1))
}

/** The person that a message refers to; a pronoun resolves to the one named in the message before. */
function namedIn(said: string[], place: number): string | undefined {
  const person = personIn(said[place] ?? '')
  return /^[他她]$/.test(person ?? '') ? personIn(said[place - 1] ?? '') : person
}

/** How many messages are searched for an ongoing subject. */
const SUBJECT_BACK = 40

/** The ongoing subject. A bereavement stays relevant however long ago it was mentioned. */
function talkedOf(messages: Turn[], now: number): TalkedOf | undefined {
  const said = messages.map(({ text }) => clipped(text))
  const text = said.at(-1) ?? ''
  const person = personIn(text)
  const isMourned = said
    .slice(0, -1)
    .some((one, place) => grief.opens.test(one) && namedIn(said, place) === person)
  const lately = messages.slice(-SUBJECT_BACK).filter(({ at }) => now - at < SITTING)
  const subject = subjectOf(lately.map((turn) => turn.text))
  return !subject && person && isMourned
    ? { matter: grief, isNew: false, isOfThem: true, idle: 0, ta: pronounIn(text) }
    : subject
}

/** Counts the trailing items that satisfy `fits`. */
const lastOf = <T>(list: T[], fits: (one: T) => boolean) =>
  list.length - 1 - list.findLastIndex((one) => !fits(one))

const titles = '先生|小姐|女士|老师|师傅|老板|同学|哥哥?|姐姐?|叔叔?|宝宝?'
/** Generic forms of address; they count only when punctuation, 你 or 在 follows, or the text ends. */
const anyones = '(?:小姐姐|小哥哥|姐姐|哥哥|大哥|老师|美女|帅哥|宝贝|宝)(?=你|在|[\\p{P}\\s]|$)'

/** Nicknames derived from a name: 顾砚 is 顾先生 and 小顾, 阿舟 is 舟哥, and 小满 is 满满. */
function callsOf(name: string): string {
  const chars = name.replace(/\P{L}/gu, '')
  if (chars.length < 2) return anyones
  if (!/^\p{Script=Han}+$/u.test(chars)) return `${chars}(?!\\p{L})|${anyones}`
  const nickname = `[小老阿][${chars}](?=[啊呀\\p{P}\\s]|你|在|$)|([${chars}])\\1+(?![^\\p{P}\\s])`
  return `${chars}|${chars.slice(-2)}|[${chars}](?:${titles})|${nickname}|${anyones}`
}

/** Strips the character's name: "小满，在干嘛" means "在干嘛", and the name alone means "are you there?". */
function withoutName(text: string, name: string): string {
  const rest = text.replace(new RegExp(`^(?:@?(?:${callsOf(name)})[\\p{P}～~\\s啊呀]*)+`, 'u'), '')
  if (!rest && text) return '在吗'
  return rest.startsWith('是') ? text : rest
}

/** Imported and model-written replies can be longer; only their end is read, which is what the user answers. */
const LONGEST_REPLY = 400

export function situationOf({ character, lines, now }: Scene, { manner, life }: Talker): Situation {
  // In a group the character answers the user, whatever the others have said since
  const turns = turnsOf(lines.filter(({ speaker }) => !speaker || speaker === character.name))
  const message = lines.findLast(({ role, speaker }) => role === 'user' && !speaker)
  const text = withoutName(clipped(message?.content ?? ''), character.name)
  const replies = turns.filter(({ role }) => role === 'assistant').map((turn) => turn.text)
  const lastReply = replies.at(-1)?.slice(-LONGEST_REPLY) ?? ''
  const asked = turns.filter(({ role }) => role === 'user')
  const said = asked.map((turn) => turn.text)
  const before = hearAll(asked.slice(-7, -1), now)
  const heard = hear(text, before.at(-1))
  const mood = before
    .slice(-3)
    .map(({ feeling }) => feeling)
    .findLast((feeling) => feeling && feeling !== 'plain')
  const isAtRisk = said.slice(-9, -1).some(interventionFor)
  return {
    heard,
    lastReply,
    times: lastOf(said.slice(-9), (one) => one.trim() === text.trim()),
    signs: lastOf([...before, heard], ({ reads }) => isAcknowledgement(reads[0]?.reading)),
    topic: before
      .slice(-2)
      .flatMap(({ reads }) => reads.map(({ reading }) => reading))
      .findLast(isNews),
    mood,
    subject: talkedOf(asked, now),
    isUpset: isUpset(before.slice(-SORE)),
    isAtRisk,
    burden: isAtRisk ? 'sad' : burdenIn(before),
    opener: manner.openers.find(({ ask }) => lastReply.endsWith(ask)),
    wish: before
      .slice(-2)
      .map(({ reads }) => reads.map(({ reading }) => reading).find(isWish))
      .findLast(Boolean),
    riddle: openRiddle(turns),
    story: openStory(replies, life?.stories ?? []),
  }
}
