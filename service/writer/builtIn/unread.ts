import { factsIn } from '../facts.ts'
import type { Desk } from './answers.ts'
import { personIn } from './clauses.ts'
import { echoOf } from './echo.ts'
import { type Feeling, feelingOf, isHeavy } from './feeling.ts'
import { known } from './known.ts'
import type { Topic } from './manner.ts'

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
  if (question.who === 'they') return book.say(replies.theyAsk, { who: personIn(text) })
  if (question.who === 'me' && /能|会|可以|行/.test(question.text)) return book.say(replies.youWill)
  return book.say(replies.unsure)
}

/** A longer sentence has another point than the thing it names. */
const LONGEST_NAMING = 12

/** Something from the character's own life that what was said brings to mind. */
function thoughtOf({ talker, book, standing }: Desk): string | undefined {
  const { text } = standing.heard
  const named = (talker.life?.thoughts ?? []).filter(([words]) => words.test(text))
  const fresh = text.length > LONGEST_NAMING ? [] : book.fresh(named.map(([, thought]) => thought))
  return fresh.length ? book.say(fresh) : undefined
}

/** What is so short only adds to what was said before. */
const LONGEST_FRAGMENT = 7

const byFeeling: Record<Feeling, Topic> = { sad: 'comfort', bad: 'bad', good: 'good', plain: 'tell' }

/** For words that say something, but nothing that a rule knows: taken up as they are, in the mood that they have. */
export function toStatement(desk: Desk, known?: Feeling): string | undefined {
  const { scene, talker, book, standing } = desk
  const { replies } = talker.manner
  const { heard, mood } = standing
  const { text, clauses } = heard
  if (!/\p{Script=Han}|^\d{1,3}$/u.test(text)) return book.say(replies.foreign)
  const last = clauses.at(-1)
  if (last?.who === 'you') return book.say(replies.youAre)

  const own = known ?? feelingOf(text)
  // Of a longer sentence nobody knows whether it still belongs to the good or bad news before it
  const feeling = own ?? (mood === 'sad' || text.length < LONGEST_FRAGMENT ? mood : undefined) ?? 'plain'
  const thought = isHeavy(feeling) || isHeavy(mood) ? undefined : thoughtOf(desk)
  if (thought) return thought

  const who = personIn(text)
  if (feeling === 'sad' && last?.isTheirs) return book.say(replies.theirTrouble, { who })
  const telling = clauses.findLast((clause) => feelingOf(clause.text) === feeling && echoOf(clause))
  const x = telling ? echoOf(telling) : clauses.map(echoOf).findLast(Boolean)
  if (feeling === 'bad' && !own) return book.say(replies.goOn, { x })
  const isPlan =
    clauses.some(({ time }) => time === 'ahead' || time === 'wished') ||
    factsIn(text, scene.now).some(({ kind }) => kind === 'plan')
  return book.say(replies[feeling === 'plain' && isPlan ? 'plan' : byFeeling[feeling]], { x, who })
}
