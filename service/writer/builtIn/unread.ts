import { factsIn } from '../facts.ts'
import type { Desk } from './answers.ts'
import { feelingOf, personIn } from './clauses.ts'
import { asksSomething } from './phrasebook.ts'
import { known } from './remarks.ts'

/** How the character takes what somebody else does: by whether it is good, and good to the user. */
export function aboutThem({ talker, book, standing }: Desk): string | undefined {
  const { text } = standing.heard
  const { replies } = talker.manner
  const feeling = feelingOf(text)
  const kindness = text.includes('我') ? replies.theyGood : replies.theirJoy
  const lines = feeling === 'bad' ? replies.theyBad : feeling === 'good' ? kindness : replies.they
  return book.say(lines, { who: personIn(text) })
}

/** For a question that no rule knows. */
export function toQuestion(desk: Desk): string | undefined {
  const { talker, book, standing } = desk
  const { replies } = talker.manner
  const { text, clauses } = standing.heard
  const answer = known.find(([words]) => words.test(text))?.[1]
  if (answer) return book.remark([answer]) ?? answer
  const question = clauses.findLast(({ asks }) => asks)
  if (question?.who === 'they') return book.say(replies.theyAsk, { who: personIn(text) })
  if (question?.who === 'me' && /能|会|可以|行/.test(question.text)) return book.say(replies.youWill)
  return book.say(replies.unsure)
}

const isPlan = (text: string) =>
  /^(好(吧|的)?|行吧?|嗯|那)*[，,\s]*(那)?我?就?(先|去(?!年|世)|试试|看看)|(?<!不太?)准备|打算|计划|(?<!不.{0,2})(想|要)去|(周末|明天|晚上|等会儿?|待会儿?|一会儿)我?(再|就)?(去|打|试|看看|问|做)/.test(
    text,
  ) && !/了[。！～~]*$/.test(text)

/** "But my family isn't rich": no bad news, and yet it weighs. */
const isReserved = (text: string) => /^(但是?|可是|不过)/.test(text)

/** For words that say something, but nothing that a rule knows: whose news it is, and how it feels. */
export function toStatement(desk: Desk): string | undefined {
  const { scene, talker, book, standing } = desk
  const { replies } = talker.manner
  const { heard, burden, lastReply } = standing
  const { text, clauses } = heard
  const feeling = feelingOf(text)
  if (burden && feeling !== 'good') return book.say(replies.comfort)
  if (!/\p{Script=Han}|^\d{1,3}$/u.test(text)) return book.say(replies.foreign)
  if (clauses.some(({ who }) => who === 'they')) return aboutThem(desk)
  if (clauses.at(-1)?.who === 'you') return book.say(replies.youAre)
  if (isReserved(text)) return book.say(replies.but)
  if (feeling) return book.say(replies[feeling])
  if (factsIn(text, scene.now).some(({ kind }) => kind === 'plan')) return book.say(replies.toldPlan)
  if (isPlan(text)) return book.say(replies.plan)
  if (asksSomething(lastReply) && text.length < 12) return book.say(replies.answered)
  if (text.length < 5) return book.say(replies.short)
  // A plain sentence in the middle of a sad story belongs to it
  return book.say(standing.isHard ? replies.bad : replies.tell)
}
