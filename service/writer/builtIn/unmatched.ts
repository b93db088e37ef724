import { factsIn } from '../facts.ts'
import { type Clause, personIn } from './clauses.ts'
import type { ReplyContext } from './context.ts'
import type { Situation } from './conversation.ts'
import { echoOf } from './echo.ts'
import { isGoodNews, isHeavy, statedFeeling } from './feeling.ts'
import { isPoint } from './hearing.ts'
import { linesOf } from './phrasebook.ts'
import { noOwnAnswer, notUnderstood, probes, withoutAnswer } from './phrases/common.ts'
import type { Feeling } from './phrases/kinds.ts'
import { known } from './phrases/known.ts'

/** For a question that no rule knows. */
export function toQuestion(context: ReplyContext): string | undefined {
  const { talker, book, situation } = context
  const { replies } = talker.manner
  const { text, clauses } = situation.heard
  const answer = known.find(([words]) => words.test(text))?.[1]
  if (answer) return book.remark([answer]) ?? answer
  const question = clauses.findLast(({ asks }) => asks)
  if (!question) return
  if (/会不会|万一|要是.+怎么/.test(question.text)) return book.say(replies.worry)
  const isOfThem = question.who === 'they' || (!question.who && situation.heard.about !== undefined)
  const asker = isOfThem && book.say(replies.theyAsk, { who: personIn(text) ?? situation.heard.about })
  if (asker) return asker
  const isAboutYou = question.who === 'you' || (!question.who && question.text.length < 7)
  const lines = isAboutYou ? noOwnAnswer : isHeavy(situation.mood) ? withoutAnswer : undefined
  return (lines && book.remark(lines)) ?? book.say(replies.unsure)
}

/** Something from the character's own life that the message reminds it of. */
function thoughtOf({ talker, book, situation }: ReplyContext): string | undefined {
  const { text } = situation.heard
  const named = (talker.life?.thoughts ?? []).filter(([words]) => isPoint(words.exec(text)?.[0], text))
  const fresh = /[他她]/.test(text) ? [] : book.fresh(named.map(([, thought]) => thought))
  return fresh.length ? book.say(fresh) : undefined
}

const byFeeling = { sad: 'comfort', bad: 'bad', good: 'good' } as const

/** The clause narrates an event, and more may follow. */
const isTale = ({ text, time }: Clause) =>
  time === undefined &&
  /[^为除0-9一二三四五六七八九十岁年]了(?!吧)|没(?!什么|有|事|关系)|突然|忽然|结果|居然|竟然|那天|昨天|刚才|有(个|一个|人)/.test(
    text,
  )
/** "Next week …", "I'm going to …", but not "it needs two more inches" */
const isPlan = ({ text, time, who }: Clause) =>
  (time === 'wished' && who !== 'they') ||
  (time === 'ahead' && (who === 'me' || /[明后今][天晚早]|下|周|年|月|待会|一会|打算|准备/.test(text)))

/** A mirrored statement sounds right only if it says who acted or what came of it. */
const isWhole = (said: string | undefined) =>
  said && /^(你|[他她](?!们?说))|^\p{Script=Han}{1,2}了/u.test(said)

/** "Don't hurry", "keep an eye on me", "you sound tired" */
function toWordsOnYou(said: string, { talker, book }: ReplyContext): string | undefined {
  const { replies } = talker.manner
  if (/^你(就|先|可)?(别|不用|不要)/.test(said)) return book.say(replies.no)
  const isWanted = /^你(就|先|可)?(要|得|帮|陪|监督|等|看着|来|快|给|替)/.test(said)
  if (isWanted) return book.say(replies.will)
  const isDescribed = /^你(今天|最近|说话|怎么)?(好|真|很|太|挺|有点|这么|是个|像)/.test(said)
  return isDescribed ? book.say(replies.youAre) : (book.remark(notUnderstood) ?? book.say(replies.tell))
}

/** Happy words in the middle of a sad subject are rarely good news: "she laughed like a child". */
function moodOf(own: Feeling | undefined, { isUpset, burden, subject, mood, heard }: Situation): Feeling {
  const isOnSorrow = subject?.matter.feeling === 'sad' && subject.idle < 4 && mood !== 'good'
  const isGrave =
    (isUpset || burden !== undefined || isOnSorrow) && !/哈哈|嘿嘿|啦[～~！!]*$/.test(heard.text)
  return isGrave && own !== 'bad' ? 'sad' : (own ?? 'plain')
}

/** For a neutral statement: the character listens, asks, or admits that it hasn't understood. */
function toPlain({ scene, talker, book, situation }: ReplyContext, last: Clause, x: string | undefined) {
  const { replies } = talker.manner
  const { heard, mood } = situation
  if (last.time === 'once') return book.say(replies.past)
  if (isPlan(last) || factsIn(heard.text, scene.now).some(({ kind }) => kind === 'plan'))
    return book.say(replies.plan, { x })

  const nods = linesOf(`${replies.tell}${replies.goOn}`)
  const latest = scene.lines.filter(({ role }) => role === 'assistant').slice(-2)
  const hasNodded = latest.length > 0 && latest.every(({ content }) => nods.includes(content))
  if (isHeavy(mood))
    return (hasNodded && book.mayAsk ? book.remark(probes) : undefined) ?? book.say(replies.tell, { x })
  if (isTale(last) && !hasNodded) return book.say(replies.goOn, { x })
  return book.remark(notUnderstood) ?? book.say(replies.tell, { x })
}

/** For a statement that no rule matches: mirrors it back in its own mood. */
export function toStatement(context: ReplyContext, known?: Feeling): string | undefined {
  const { talker, book, situation } = context
  const { replies } = talker.manner
  const { text, clauses } = situation.heard
  if (!/\p{Script=Han}|^\d{1,3}$/u.test(text)) return book.say(replies.foreign)
  const last = clauses.at(-1)
  if (!last) return book.say(replies.tell)
  if (last.who === 'you') return toWordsOnYou(last.text, context)

  const own = known ?? statedFeeling(clauses, text)
  // While something weighs on the user, one friendly word doesn't make good news
  const isDoubtful = !known && own === 'good' && (isHeavy(situation.mood) || !isGoodNews(clauses))
  const feeling = moodOf(isDoubtful ? undefined : own, situation)
  const thought = isHeavy(feeling) || isHeavy(situation.mood) ? undefined : thoughtOf(context)
  if (thought) return thought

  const who = personIn(text)
  if (own === 'sad' && last.isTheirs) return book.say(replies.theirTrouble, { who })
  const x = clauses.map(echoOf).findLast(isWhole)
  return feeling === 'plain' ? toPlain(context, last, x) : book.say(replies[byFeeling[feeling]], { x, who })
}
