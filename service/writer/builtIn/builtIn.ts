/*
 * Composes a character's replies, greetings and follow-ups from phrases and rules. `reply` builds
 * one context, and `replyIn` first settles questions of memory, stickers and pictures. `mainReply`
 * then tries its sources in order until one gives text: risk, repetition, sums, what is under way,
 * the single intents, and last a remark on the text. A source with nothing to say returns
 * undefined, so the order of the lines is the order of priority. Replies, greetings and follow-ups
 * all pass through `withoutRepeat`.
 */
import type { FactKind } from '../../store/chats/facts.ts'
import { checkIn, stayClose, wasInNeed } from '../consolation.ts'
import { factsIn } from '../facts.ts'
import type { Scene } from '../scene.ts'
import { answerBack, answerTo, decisionFor, pastime, sumIn } from './answers.ts'
import { contextFor, type ReplyContext } from './context.ts'
import { echoOf } from './echo.ts'
import { isHeavy } from './feeling.ts'
import {
  hear,
  isAboutYou,
  isAcknowledgement,
  isBurden,
  isComplaint,
  isNews,
  isParting,
  isWish,
  type Read,
} from './hearing.ts'
import { moment, newSubject, petName, recall } from './offers.ts'
import { onSubject, withinSubject } from './onSubject.ts'
import { onOwnWorld } from './ownWorld.ts'
import { phrasebook } from './phrasebook.ts'
import { suggested } from './phrases/common.ts'
import type { Topic } from './phrases/manner.ts'
import { lookedUp, recollection } from './recollection.ts'
import { withoutRepeat } from './repeats.ts'
import { talkerOf } from './talker.ts'
import { guessAt, threadOf } from './threads.ts'
import { partOfDay } from './time.ts'
import { toQuestion, toStatement } from './unmatched.ts'

/**
 * As a full `Record`, this stops compiling when a new kind of fact has no topic.
 */
const told: Record<FactKind, Topic> = {
  name: 'toldName',
  likes: 'toldLikes',
  dislikes: 'toldDislikes',
  job: 'toldJob',
  place: 'toldPlace',
  pet: 'toldPet',
  birthday: 'toldBirthday',
  plan: 'toldPlan',
}

/** From this length a message counts as long. */
const LONG = 160
/** The same message this many times in a row is treated as repetition. */
const TOO_OFTEN = 3
/**
 * The index is the count, and whatever lies beyond nine is called “十” where this is used.
 */
const numbers = ['', '一', '两', '三', '四', '五', '六', '七', '八', '九']

/** These intents get their own answer, whatever is under way. */
const isElsewhere = ({ reading, told }: Partial<Read> = {}) =>
  isComplaint(reading) ||
  isWish(reading) ||
  isAboutYou(reading) ||
  isParting(reading) ||
  isBurden(reading) ||
  told?.feeling === 'sad' ||
  told?.feeling === 'bad'

/**
 * Acknowledges the first fact in the message that isn't a plan. Undefined leaves the message to
 * the sources after it in `mainReply`.
 */
function toFact(context: ReplyContext): string | undefined {
  const { scene, talker, book, situation } = context
  const { text } = situation.heard
  const fact = factsIn(text, scene.now).find(({ kind }) => kind !== 'plan')
  // Liking a person isn't a taste
  if (!fact || (fact.kind === 'likes' && /[男女](生|孩|人)|他|她/.test(fact.value))) return
  // "I'm a teacher, a pupil has drawn me a card" is about the card
  if (fact.kind === 'job' && situation.heard.reads[0]?.told?.feeling === 'good') return
  const x = fact.kind === 'pet' ? petName(fact.value) : fact.value
  // With “因为…” the reply takes up the reason, which says more than the thing that is liked.
  const reason = fact.kind === 'likes' && situation.heard.clauses.find((one) => one.text.startsWith('因为'))
  const answer = reason
    ? book.say(talker.manner.replies.because, { x: echoOf(reason) })
    : book.say(talker.manner.replies[told[fact.kind]], { x })
  // “我叫阿宁，你呢” wants two answers. Only the first line about the user's fact is kept, and the
  // character's own name follows it.
  const back = /你呢/.test(text) ? answerBack(fact.kind, context) : undefined
  return back ? [answer?.split('\n')[0], back].join('\n') : answer
}

/** "好累啊，你在干嘛？" needs a reply to both parts. */
function withSympathy(
  answer: string | undefined,
  { talker, book, situation }: ReplyContext,
): string | undefined {
  // Applies only when the leading read is a question about the character; any other answer passes
  // unchanged.
  const [first, ...others] = situation.heard.reads
  if (!answer || !isAboutYou(first?.reading)) return answer
  // Looks for the user's own news in an earlier clause: the tiredness in clause 0 when the
  // question is in clause 1. News about other people gets no word of sympathy here.
  const news = others.find(
    ({ reading, clause, isTheirs }) =>
      clause >= 0 && clause < first.clause && !isTheirs && (isBurden(reading) || isNews(reading)),
  )
  const word = news && book.brief(talker.manner.replies[news.reading as Topic], { x: news.x })
  return word ? `${word}\n${answer}` : answer
}

function mainReply(context: ReplyContext): string | undefined {
  const { scene, talker, book, situation } = context
  const { replies } = talker.manner
  const { heard, times, burden } = situation
  const { text, reads, clauses } = heard
  const first = reads[0]?.reading

  // Has to come before the check for repetition, or a third “嗯” would be remarked on. A message
  // with another clear intent, such as a question, is still answered normally.
  if (situation.isAtRisk && (!first || isAcknowledgement(first) || isBurden(first) || first === 'thanks')) {
    return stayClose(scene) ?? book.say(replies.comfort)
  }
  // The third time gives “三”, the twelfth “十”. A burden told again and again is never counted
  // against the user.
  if (times >= TOO_OFTEN && !isBurden(first)) return book.say(replies.repeats, { x: numbers[times] ?? '十' })

  const sum = sumIn(text)
  if (sum) return book.say(replies.sum, { x: sum })
  const asksYou = clauses.some(({ asks, who }) => asks && who === 'you')
  // The second argument says that the message has an aim of its own: a question to the character,
  // or an intent beyond mere acknowledgement.
  const guess = guessAt(context, asksYou || (first !== undefined && !isAcknowledgement(first)))
  if (guess) return guess
  const own = onOwnWorld(context)
  if (own) return own
  const craft = talker.life?.trade.find(([words]) => words.test(text))?.[1]
  const known = craft && book.remark([craft])
  if (known) return known
  // Complaints, wishes, farewells and troubles must not be taken for part of the current thread or
  // for a fact. `withinSubject` is asked in either case, as it may know how they belong to the
  // subject.
  const isThere = !isElsewhere(reads[0])
  const answer =
    (isThere ? threadOf(context, first) : undefined) ??
    withinSubject(context) ??
    (isThere ? toFact(context) : undefined)
  if (answer) return answer
  // `decisionFor` looks only at the form of the question, so a trouble or wish with the same form
  // is kept away from it.
  const decision =
    isBurden(first) || isWish(first) || first === 'isAi' || reads[0]?.told ? undefined : decisionFor(context)
  if (decision) return decision
  // Keep comforting while the user stays on the same trouble
  if (burden && (first === burden || first === 'hm' || first === 'no' || first === 'sigh')) {
    return book.say(replies.comfort)
  }
  // The first read that has an answer wins; those without one are passed over.
  for (const read of reads) {
    const answer = answerTo(read, context)
    if (answer) return withSympathy(answer, context)
  }
  return onSubject(context) ?? (clauses.some(({ asks }) => asks) ? toQuestion(context) : toStatement(context))
}

/** More than four messages at once read like a speech. */
const joined = (main: string, more: string | undefined) =>
  more && `${main}\n${more}`.split('\n').length < 5 ? `${main}\n${more}` : main

function replyIn(context: ReplyContext): string {
  const { scene, talker, book, situation } = context
  const { replies } = talker.manner
  const { text, reads } = situation.heard
  const first = reads[0]?.reading

  // Questions of memory come first, since their words could also match an ordinary intent.
  const sought = recollection(context) ?? lookedUp(context)
  if (sought) return sought
  // A sticker may arrive as its text form, as symbols without letters, digits or punctuation, as
  // an attachment without text, or as an image from the sticker path.
  const isSticker =
    /^\s*(\[表情：[^\]]+\]\s*)+$/.test(text) ||
    (text && !first && !/[\p{L}\p{N}\p{P}]/u.test(text)) ||
    (!text && scene.lines.at(-1)?.stickers?.length) ||
    scene.lines.at(-1)?.images?.some((address) => address.includes('/stickers/'))
  if (isSticker) return book.say(replies.sticker) ?? ''
  if (!text) return book.say(replies.picture) ?? ''

  const main = mainReply(context) ?? book.say(replies.hm) ?? ''
  if (first === 'bored') return `${main}\n${pastime(context)}`
  if (text.length > LONG) return `${book.say(replies.longRead)?.split('\n')[0]}\n${main}`
  // When the user only acknowledges, the conversation has stalled
  const isHalt =
    isAcknowledgement(first) &&
    first !== 'sigh' &&
    situation.times < TOO_OFTEN &&
    !situation.burden &&
    !situation.isUpset &&
    !isHeavy(situation.mood) &&
    !(situation.subject && situation.subject.idle <= situation.subject.matter.holds) &&
    !situation.riddle &&
    !situation.story?.isRecent
  // A reply that already asks something needs no new subject. Otherwise one is sought whenever
  // `signs` is above 1, and with a chance of 0.4 if not.
  if (!isHalt || /[？?]/.test(main) || !(situation.signs > 1 || book.chance(0.4))) return main
  // Three lines and a new subject of two would make five, so `joined` keeps the three alone.
  return joined(main, newSubject(scene, talker, situation, book))
}

/**
 * The context is built outside the callback, so it is the same one however often `withoutRepeat`
 * calls it.
 */
export function reply(scene: Scene): string {
  const context = contextFor(scene)
  return withoutRepeat(scene, () => replyIn(context))
}

const greetings = {
  morning: 'greetMorning',
  day: 'greetDay',
  evening: 'greetEvening',
  night: 'greetLate',
} as const

/**
 * Somebody who was in need gets a question about how they are, before any phrase is picked.
 */
function anyGreeting(scene: Scene): string {
  if (wasInNeed(scene)) return checkIn(scene)
  const talker = talkerOf(scene.character)
  const book = phrasebook(scene, talker.manner)
  const hello = book.say(talker.manner.replies[greetings[partOfDay(scene.now)]]) ?? ''
  // Without a history there is nothing to recall. With one, something remembered follows in six of
  // ten cases at most, and the hello shrinks to its first line.
  const remembered = scene.lines.length > 0 && book.chance(0.6) ? recall(scene, talker, book) : undefined
  return remembered ? `${hello.split('\n')[0]}\n${remembered}` : hello
}

/** The first words after a quiet time. */
export const greeting = (scene: Scene) => withoutRepeat(scene, () => anyGreeting(scene))

function anyFollowUp(scene: Scene): string {
  if (wasInNeed(scene)) return checkIn(scene)
  const talker = talkerOf(scene.character)
  const book = phrasebook(scene, talker.manner)
  // The eight lines include the character's own, so fewer of the user's are looked at. Inside this
  // function the name hides the imported `isHeavy`.
  const isHeavy = scene.lines
    .slice(-8)
    .some(
      ({ role, content }) => role === 'user' && hear(content).reads.some(({ reading }) => isBurden(reading)),
    )
  // After a recent trouble the character tells nothing of its own day. Otherwise it does so unless
  // chance, at 0.4, prefers the general lines.
  const own = isHeavy || book.chance(0.4) ? undefined : moment(scene, talker, book)
  return own ?? book.say(talker.manner.replies.followUp) ?? ''
}

/** One more thought after the conversation has come to rest. */
export const followUp = (scene: Scene) => withoutRepeat(scene, () => anyFollowUp(scene))

/** Three things that the user might say next. */
export const suggestions = (scene: Scene): string[] => [...suggested[partOfDay(scene.now)]]
