import type { ReplyContext } from './context.ts'
import { isGoodNews, isHeavy, isOldMemory, statedFeeling } from './feeling.ts'
import { isBurden, isNews, type Read } from './hearing.ts'
import { linesOf } from './phrasebook.ts'
import { gently, toOldMemory } from './phrases/common.ts'
import type { TalkedOf } from './subjectOf.ts'

/** Within a heavy subject only these are good news: a patient who "is so gentle" is no better yet. */
const cameRight =
  /出院|恢复|治好|退烧|好转|好多了|没事了|醒过来|顺利|成功|和好|还清|找到了|松了?口气|通过|录[取用]|考上|答应/

/** The first list that has something new to say. Nobody cheers or jokes about what hurts. */
function remark({ book, standing }: ReplyContext, { matter, ta }: TalkedOf, lists: (string | undefined)[]) {
  const tone = matter.feeling === 'sad' || isHeavy(standing.heard.feeling) ? 'sad' : undefined
  for (const replies of lists) {
    const answer = replies && book.remark(linesOf(replies), { ta }, tone)
    if (answer) return answer
  }
}

/** What suits all that is said or asked of what they are on. */
export function onSubject(context: ReplyContext): string | undefined {
  const { subject, heard } = context.standing
  if (!subject) return
  const { told, asked, feeling, isOfYou, holds } = subject.matter
  // What is light is soon left for something else
  if (subject.idle > (feeling === 'sad' || isOfYou ? holds : 0)) return
  const question = heard.clauses.findLast(({ asks }) => asks)
  if (question) return question.who === 'you' && !isOfYou ? undefined : remark(context, subject, [asked])
  // "My teacher is all right" belongs to no exam of one's own
  if (subject.matter.isOwn && heard.clauses.at(-1)?.isTheirs) return
  const onMemory =
    feeling === 'sad' && isOldMemory(heard.text) && remark(context, subject, [toOldMemory.join('\n')])
  if (onMemory) return onMemory
  const own = statedFeeling(heard.clauses, heard.text)
  const isGood =
    own === 'good' && isGoodNews(heard.clauses) && (!isHeavy(feeling) || cameRight.test(heard.text))
  const isBad = feeling === 'sad' ? own === 'sad' : isHeavy(own)
  return remark(context, subject, [isGood ? told.good : isBad ? told.bad : undefined, told.plain])
}

/** What there is to say to just this side of it. */
function onAspect(context: ReplyContext, subject: TalkedOf): string | undefined {
  const { matter, isNew } = subject
  const { text } = context.standing.heard
  const sides = matter.aspects.filter(([words]) => words.test(text)).map(([, replies]) => replies)
  return (
    remark(context, subject, [isNew ? matter.news : undefined, ...sides]) ??
    (sides.length ? onSubject(context) : undefined)
  )
}

const isMood = (reading: Read['reading'] | undefined) =>
  reading === 'sad' || reading === 'annoyed' || reading === 'angry' || reading === 'regret'

/** Something is told or asked, and nothing meant for the character itself. */
const isOpen = (reading: Read['reading'] | undefined) =>
  reading === undefined || reading === 'told' || reading === 'advice' || isBurden(reading) || isNews(reading)

/** The answer to a message that goes on with what they have been on. */
export function withinSubject(context: ReplyContext): string | undefined {
  const { book, standing } = context
  const { subject, heard } = standing
  if (!subject) return
  const { matter, isNew, isOfThem, idle } = subject
  const first = heard.reads[0]?.reading
  const isSad = matter.feeling === 'sad'
  const gentle = isSad && first && gently[first]
  if (gentle) return book.remark(gentle, {}, 'sad')
  const isBanter = matter.isOfYou && (first === 'youDo' || first === 'youCan')
  // Sad news come first, also when a question to the character follows them
  if (!isOpen(first) && !isBanter && !(isSad && isNew)) return
  // What hurts isn't mistaken for everyday news: to go through a father's papers is no tidying up
  const isLight = heard.reads[0]?.told?.feeling === 'plain' && idle < 3
  const isWithin =
    idle === 0 || isOfThem || isLight || isMood(first) || heard.clauses.some(({ asks }) => asks)
  return onAspect(context, subject) ?? (isSad && !isNew && isWithin ? onSubject(context) : undefined)
}
