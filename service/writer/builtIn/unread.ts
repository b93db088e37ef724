import { factsIn } from '../facts.ts'
import type { Desk } from './answers.ts'
import { personIn } from './clauses.ts'
import { echoOf } from './echo.ts'
import { type Feeling, feelingAtLast, isHeavy } from './feeling.ts'
import { isPoint } from './hearing.ts'
import { known } from './known.ts'
import type { Topic } from './manner.ts'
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
export function toQuestion(desk: Desk): string | undefined {
  const { talker, book, standing } = desk
  const { replies } = talker.manner
  const { text, clauses } = standing.heard
  const answer = known.find(([words]) => words.test(text))?.[1]
  if (answer) return book.remark([answer]) ?? answer
  const question = clauses.findLast(({ asks }) => asks)
  if (!question) return
  if (/会不会|万一|要是.+怎么/.test(question.text)) return book.say(replies.worry)
  const isOfThem = question.who === 'they' || (!question.who && standing.heard.about !== undefined)
  if (isOfThem) return book.say(replies.theyAsk, { who: personIn(text) ?? standing.heard.about })
  if (question.who === 'me' && /能|会|可以|行/.test(question.text)) return book.say(replies.youWill)
  const isAboutYou = question.who === 'you' || (!question.who && question.text.length < 7)
  const lines = isAboutYou ? dodges : isHeavy(standing.mood) ? withoutAnswer : undefined
  return (lines && book.remark(lines)) ?? book.say(replies.unsure)
}

/** Something from the character's own life that what was said brings to mind. */
function thoughtOf({ talker, book, standing }: Desk): string | undefined {
  const { text } = standing.heard
  const named = (talker.life?.thoughts ?? []).filter(([words]) => isPoint(words.exec(text)?.[0], text))
  const fresh = /[他她]/.test(text) ? [] : book.fresh(named.map(([, thought]) => thought))
  return fresh.length ? book.say(fresh) : undefined
}

const byFeeling: Record<Feeling, Topic> = { sad: 'comfort', bad: 'bad', good: 'good', plain: 'tell' }

/** Whoever has only nodded asks something after all: these suit whatever was told. */
const probes = [
  '你是想让我出出主意，还是就想说说？',
  '说到这儿，你自己是什么感觉？',
  '这事你还跟别人说过吗？',
  '那你接下来想怎么办？',
]

/** The same where nothing weighs on them. */
const asides = ['你讲得我都看见了。', '这一段我爱听。', '听你说话，时间过得快。', '你接着讲，我不插嘴。']

/** Words taken up as they stand only sound right when they say who did it or what came of it. */
const isWhole = (said: string | undefined) =>
  said && /^(你|[他她](?!们?说))|^\p{Script=Han}{1,2}了/u.test(said)

/** For words that say something, but nothing that a rule knows: taken up as they are, in the mood that they have. */
export function toStatement(desk: Desk, known?: Feeling): string | undefined {
  const { scene, talker, book, standing } = desk
  const { replies } = talker.manner
  const { heard, mood, burden, isSore } = standing
  const { text, clauses } = heard
  if (!/\p{Script=Han}|^\d{1,3}$/u.test(text)) return book.say(replies.foreign)
  const last = clauses.at(-1)
  // "Don't hurry", "keep an eye on me"
  if (last?.who === 'you')
    return book.say(
      /^你(就|先)?(别|不用|要|得|帮|陪|监督|等|看着|来|快|给|替)/.test(last.text)
        ? replies.will
        : replies.youAre,
    )

  const own = known ?? feelingAtLast(clauses, text)
  // What sounds good in the middle of sorrow seldom is: "she laughed like a child"
  const feeling = own !== 'bad' && (isSore || burden) ? 'sad' : (own ?? 'plain')
  const thought = isHeavy(feeling) || isHeavy(mood) ? undefined : thoughtOf(desk)
  if (thought) return thought

  const who = personIn(text)
  if (own === 'sad' && last?.isTheirs) return book.say(replies.theirTrouble, { who })
  const x = clauses.map(echoOf).findLast(isWhole)
  if (feeling !== 'plain') return book.say(replies[byFeeling[feeling]], { x, who })
  const isPlan = factsIn(text, scene.now).some(({ kind }) => kind === 'plan')
  if (isPlan) return book.say(replies.plan, { x })
  const nods = linesOf(replies.tell)
  const hasNodded = scene.lines
    .filter(({ role }) => role === 'assistant')
    .slice(-2)
    .every(({ content }) => nods.includes(content))
  if (text.length < 5) return book.brief(replies.tell)
  const other = isHeavy(mood) ? (book.mayAsk ? probes : []) : asides
  return (hasNodded ? book.remark(other) : undefined) ?? book.say(replies.tell, { x })
}
