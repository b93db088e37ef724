import { factsIn } from '../facts.ts'
import type { ReplyContext } from './answers.ts'
import { type Clause, coreOf, personIn } from './clauses.ts'
import type { Standing } from './conversation.ts'
import { echoOf } from './echo.ts'
import { type Feeling, feelingAtLast, isHeavy } from './feeling.ts'
import { isPoint } from './hearing.ts'
import { known } from './known.ts'
import { linesOf } from './phrasebook.ts'

/** To somebody who has a hard time. */
const withoutAnswer = [
  '我没有现成的答案。|可你不用一个人想。',
  '这个我说不准。|你先别逼自己今天就想清楚。',
  '换了谁，都要想好一阵子。|慢慢来。',
]
/** To questions about the character that it has no answer for. */
const dodges = [
  '你猜。|猜对了我就承认。',
  '怎么突然关心起这个？',
  '这个嘛，先留着，下次告诉你。',
  '你想听哪个答案？|我挑真的那个说。',
  '被你问住了。|让我想一会儿。',
]

/** For a question that no rule knows. */
export function toQuestion(context: ReplyContext): string | undefined {
  const { talker, book, standing } = context
  const { replies } = talker.manner
  const { text, clauses } = standing.heard
  const answer = known.find(([words]) => words.test(text))?.[1]
  if (answer) return book.remark([answer]) ?? answer
  const question = clauses.findLast(({ asks }) => asks)
  if (!question) return
  if (/会不会|万一|要是.+怎么/.test(question.text)) return book.say(replies.worry)
  const isOfThem = question.who === 'they' || (!question.who && standing.heard.about !== undefined)
  const asker = isOfThem && book.say(replies.theyAsk, { who: personIn(text) ?? standing.heard.about })
  if (asker) return asker
  if (question.who === 'me' && /能|会|可以|行/.test(question.text)) return book.say(replies.youWill)
  const isAboutYou = question.who === 'you' || (!question.who && question.text.length < 7)
  const lines = isAboutYou ? dodges : isHeavy(standing.mood) ? withoutAnswer : undefined
  return (lines && book.remark(lines)) ?? book.say(replies.unsure)
}

/** Something from the character's own life that what was said brings to mind. */
function thoughtOf({ talker, book, standing }: ReplyContext): string | undefined {
  const { text } = standing.heard
  const named = (talker.life?.thoughts ?? []).filter(([words]) => isPoint(words.exec(text)?.[0], text))
  const fresh = /[他她]/.test(text) ? [] : book.fresh(named.map(([, thought]) => thought))
  return fresh.length ? book.say(fresh) : undefined
}

const byFeeling = { sad: 'comfort', bad: 'bad', good: 'good' } as const

/** Whoever has only nodded asks something after all: these suit whatever was told. */
const probes = [
  '你是想让我出出主意，还是就想说说？',
  '说到这儿，你自己是什么感觉？',
  '这些你还跟别人说过吗？',
]

/** The same where nothing weighs on them. */
const asides = [
  '听你说话，时间过得快。',
  '你跟我说这些，我挺高兴的。',
  '我喜欢听你说这些小事。',
  '嗯，你说的我都记着。',
]

/** Something has happened, and the next may follow. */
const isTale = ({ text, time }: Clause) =>
  time === undefined &&
  /[^为除0-9一二三四五六七八九十岁年]了(?!吧)|没(?!什么|有|事|关系)|突然|忽然|结果|居然|竟然|那天|昨天|刚才|有(个|一个|人)/.test(
    text,
  )
/** "I kept the change", but not "we haven't met for years" */
const isOwnDeed = (clause: Clause) =>
  clause.who === 'me' && isTale(clause) && !/^(我|咱)们|没.+了$|了(?!半).{1,4}[年月天]/.test(clause.text)
/** "He said …", "my aunt gave …", but not "the child's school fees" */
const isTheirDeed = ({ text, isTheirs }: Clause) =>
  isTheirs && (/^[他她](?!的)/.test(text) || (/[说让给把又也就还会爱了]/.test(text) && personIn(text)))
/** "Next week …", "I'm going to …", but not "it needs two more inches" */
const isPlan = ({ text, time, who }: Clause) =>
  (time === 'wished' && who !== 'they') ||
  (time === 'ahead' && (who === 'me' || /[明后今][天晚早]|下|周|年|月|待会|一会|打算|准备/.test(text)))

/** Words taken up as they stand only sound right when they say who did it or what came of it. */
const isWhole = (said: string | undefined) =>
  said && /^(你|[他她](?!们?说))|^\p{Script=Han}{1,2}了/u.test(said)

/** "Don't hurry", "keep an eye on me", "you sound tired" */
function toWordsOnYou(said: string, { talker, book }: ReplyContext): string | undefined {
  const { replies } = talker.manner
  if (/^你(就|先|可)?(别|不用|不要)/.test(said)) return book.say(replies.no)
  const isWanted = /^你(就|先|可)?(要|得|帮|陪|监督|等|看着|来|快|给|替)/.test(said)
  return book.say(isWanted ? replies.will : replies.youAre)
}

/** What sounds good in the middle of sorrow seldom is: "she laughed like a child". */
function moodOf(own: Feeling | undefined, { isSore, burden, subject, mood, heard }: Standing): Feeling {
  const isOnSorrow = subject?.matter.feeling === 'sad' && subject.idle < 4 && mood !== 'good'
  const isGrave = (isSore || burden !== undefined || isOnSorrow) && !/哈哈|嘿嘿|啦[～~！!]*$/.test(heard.text)
  return isGrave && own !== 'bad' ? 'sad' : (own ?? 'plain')
}

/** To what is neither good nor bad, by who did it and when. */
function toPlain({ scene, talker, book, standing }: ReplyContext, last: Clause, x: string | undefined) {
  const { replies } = talker.manner
  const { heard, mood } = standing
  if (last.time === 'once') return book.say(replies.past)
  if (isPlan(last) || factsIn(heard.text, scene.now).some(({ kind }) => kind === 'plan'))
    return book.say(replies.plan, { x })

  // "He says, mum, you drink it" is about him
  const [pronoun] = /^[他她]/.exec(coreOf(last.text)) ?? []
  const who = [pronoun, personIn(last.text), heard.about].find((one) => /^[你他她]/.test(one ?? ''))
  const answer =
    (isTheirDeed(last) ? book.sayAnew(replies.ofThem, { who }) : undefined) ??
    (isOwnDeed(last) ? book.sayAnew(replies.ofYou) : undefined) ??
    // Among glad news a small thing is one, too, unless something is amiss with it
    (mood === 'good' && !/[不没难怕只差]/.test(heard.text) ? book.sayAnew(replies.warm) : undefined)
  if (answer) return answer

  const nods = linesOf(`${replies.tell}${replies.goOn}`)
  const hasNodded = scene.lines
    .filter(({ role }) => role === 'assistant')
    .slice(-2)
    .every(({ content }) => nods.includes(content))
  const more = isHeavy(mood) ? (book.mayAsk ? probes : []) : asides
  return (
    (hasNodded ? book.remark(more) : undefined) ?? book.say(isTale(last) ? replies.goOn : replies.tell, { x })
  )
}

/** For words that say something, but nothing that a rule knows: taken up as they are, in the mood that they have. */
export function toStatement(context: ReplyContext, known?: Feeling): string | undefined {
  const { talker, book, standing } = context
  const { replies } = talker.manner
  const { text, clauses } = standing.heard
  if (!/\p{Script=Han}|^\d{1,3}$/u.test(text)) return book.say(replies.foreign)
  const last = clauses.at(-1)
  if (!last) return book.say(replies.tell)
  if (last.who === 'you') return toWordsOnYou(last.text, context)

  const own = known ?? feelingAtLast(clauses, text)
  const feeling = moodOf(own, standing)
  const thought = isHeavy(feeling) || isHeavy(standing.mood) ? undefined : thoughtOf(context)
  if (thought) return thought

  const who = personIn(text)
  if (own === 'sad' && last.isTheirs) return book.say(replies.theirTrouble, { who })
  const x = clauses.map(echoOf).findLast(isWhole)
  return feeling === 'plain' ? toPlain(context, last, x) : book.say(replies[byFeeling[feeling]], { x, who })
}
