import type { Fact } from '../../store/chats/facts.ts'
import { DAY_MS, dayStart } from '../../time.ts'
import { factWords } from '../factWords.ts'
import type { Line } from '../scene.ts'
import { searchWords } from '../searchWords.ts'
import { clipped, inChinese, isQuestion } from './clauses.ts'
import type { ReplyContext } from './context.ts'
import { speakable } from './offers.ts'
import { notRecalled } from './phrases/common.ts'
import {
  aboutUser,
  askedKinds,
  notRemembering,
  questionWords,
  remembering,
  testing,
} from './phrases/memory.ts'

const MOST_FACTS = 3

function dayOf(at: number, now: number) {
  const days = Math.round((dayStart(now) - dayStart(at)) / DAY_MS)
  if (days < 3) return ['今天', '昨天', '前天'][days]
  return new Date(at).toLocaleDateString('zh-CN', { month: 'long', day: 'numeric' })
}

/** What was said once, by whom and when. */
export const quote = ({ role, content, at, speaker }: Line, { scene, talker, book }: ReplyContext) =>
  book.say(talker.manner.replies.found, {
    when: dayOf(at, scene.now),
    who: speaker ?? (role === 'user' ? '你' : '我'),
    x: content.slice(0, 80),
  })

/** The old line that the user asked to be searched for. */
export function lookedUp(context: ReplyContext): string | undefined {
  const { found } = context.scene
  const line = found?.at(-1)
  return line ? quote(line, context) : found && context.book.say(context.talker.manner.replies.foundNot)
}

/** The user's own words that tell most about a question. */
function toldBefore(words: string[], lines: Line[]): Line | undefined {
  const told = lines
    .slice(0, -1)
    .filter(({ role, content }) => role === 'user' && !isQuestion(clipped(content)))
  for (const word of words) {
    const line = told.findLast(({ content }) => content.includes(word))
    if (line) return line
  }
}

/** A name or a birthday is replaced by a newer one; tastes, pets and plans add up. */
function current(facts: Fact[]): Fact[] {
  const addsUp = ({ kind }: Fact) =>
    kind === 'likes' || kind === 'dislikes' || kind === 'pet' || kind === 'plan'
  return facts.filter((fact) => addsUp(fact) || fact === facts.find(({ kind }) => kind === fact.kind))
}

/** The answer from stored facts, else from earlier messages, else from the shared memory; undefined when none tells. */
function remembered(context: ReplyContext): string | undefined {
  const { scene, talker, book, situation } = context
  const question = inChinese(situation.heard.text)
  const facts = current(scene.facts)
  if (scene.userName && !facts.some(({ kind }) => kind === 'name')) {
    facts.push({ kind: 'name', value: scene.userName, at: 0, due: null })
  }
  const rest = question.replace(questionWords, ' ')
  const words = [...(rest.match(/[\p{L}\p{N}]{2,}/gu) ?? []), ...searchWords(rest)]
  // One kind for each clause: "我叫什么，住哪儿"
  const kinds = situation.heard.clauses.flatMap(
    ({ text }) => askedKinds.find(([, asks]) => asks.test(text))?.[0] ?? [],
  )
  const named = facts.filter(
    ({ value }) => question.includes(value) || words.some((word) => value.includes(word)),
  )
  const ofKind = facts.filter(({ kind }) => kinds.includes(kind))
  const isOpen = !kinds.length && !/\p{L}/u.test(rest)
  const best = kinds.length > 1 ? [] : ofKind.filter((fact) => named.includes(fact))
  const fitting = [best, ofKind, named, isOpen ? facts : []].find((list) => list.length)
  if (fitting) {
    const x = fitting
      .slice(0, MOST_FACTS)
      .map(({ kind, value }) => factWords[kind](value))
      .join('，')
    return book.say(talker.manner.replies.knows, { x })
  }

  const line = toldBefore(words, scene.lines) ?? scene.found?.at(-1)
  if (line) return quote(line, context)
  const shared = speakable(scene.character.memory).find(
    (one) => isOpen || words.some((word) => one.includes(word)),
  )
  return shared && book.say(talker.manner.replies.knows, { x: shared.replace(/[。！]$/, '') })
}

/** What the character remembers of what is asked, or that it doesn't know. */
export function recollect(context: ReplyContext): string | undefined {
  const { scene, talker, book } = context
  const hasTalked = scene.lines.filter(({ role }) => role === 'user').length > 1
  return (
    remembered(context) ??
    (hasTalked ? book.remark(notRecalled) : undefined) ??
    book.say(talker.manner.replies.knowsNot)
  )
}

/** The answer to "do you remember …?" in any wording; undefined for other messages. */
export function recollection(context: ReplyContext): string | undefined {
  const { text, clauses, reads } = context.situation.heard
  const isAsked = clauses.some(({ asks }) => asks) || testing.test(text) || /记不记得|[吧不没]$/.test(text)
  const isOnMemory = reads.some(({ reading }) => reading === 'askFacts' || reading === 'askName')
  if (!isAsked || notRemembering.test(text)) return
  if (!isOnMemory && !remembering.test(text) && !aboutUser.test(text)) return
  // "Do you remember your childhood?" and "what was that film called again?" are left to the other rules
  if (!text.includes('我') && !/记|忘/.test(text)) return
  const isOfUser = /我(?!们)/.test(text) && (isOnMemory || aboutUser.test(text) || /记|忘/.test(text))
  return isOfUser && !context.scene.found ? recollect(context) : remembered(context)
}
