import type { ReplyContext } from './context.ts'
import { isGoodNews, isHeavy, isOldMemory, statedFeeling } from './feeling.ts'
import { isBurden, isNews, type Read } from './hearing.ts'
import { linesOf } from './phrasebook.ts'
import { gently, toOldMemory } from './phrases/common.ts'
import type { TalkedOf } from './subjectOf.ts'

/** Within a sad subject only these count as good news: a patient who "is so gentle" isn't better yet. */
const cameRight =
  /出院|恢复|治好|退烧|好转|好多了|没事了|醒过来|顺利|成功|和好|还清|找到了|松了?口气|通过|录[取用]|考上|答应/

/** A line from the first list that has an unused one. Sad subjects get no cheers or jokes. */
function remark({ book, situation }: ReplyContext, { matter, ta }: TalkedOf, lists: (string | undefined)[]) {
  const tone = matter.feeling === 'sad' || isHeavy(situation.heard.feeling) ? 'sad' : undefined
  for (const replies of lists) {
    const answer = replies && book.remark(linesOf(replies), { ta }, tone)
    if (answer) return answer
  }
}

/** A generic reply that fits anything said or asked about the current subject. */
export function onSubject(context: ReplyContext): string | undefined {
  const { subject, heard } = context.situation
  if (!subject) return
  const { told, asked, feeling, isOfYou, holds } = subject.matter
  // Light subjects expire sooner
  if (subject.idle > (feeling === 'sad' || isOfYou ? holds : 0)) return
  const question = heard.clauses.findLast(({ asks }) => asks)
  if (question) return question.who === 'you' && !isOfYou ? undefined : remark(context, subject, [asked])
  // "My teacher is all right" isn't about the user's exam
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

/** A reply to this particular aspect of the subject. */
function onAspect(context: ReplyContext, subject: TalkedOf): string | undefined {
  const { matter, isNew } = subject
  const { text } = context.situation.heard
  const sides = matter.aspects.filter(([words]) => words.test(text)).map(([, replies]) => replies)
  return (
    remark(context, subject, [isNew ? matter.news : undefined, ...sides]) ??
    (sides.length ? onSubject(context) : undefined)
  )
}

const isMood = (reading: Read['reading'] | undefined) =>
  reading === 'sad' || reading === 'annoyed' || reading === 'angry' || reading === 'regret'

/** The message tells or asks something, and isn't about the character itself. */
const isOpen = (reading: Read['reading'] | undefined) =>
  reading === undefined || reading === 'told' || reading === 'advice' || isBurden(reading) || isNews(reading)

/** The reply to a message that continues the current subject. */
export function withinSubject(context: ReplyContext): string | undefined {
  const { book, situation } = context
  const { subject, heard } = situation
  if (!subject) return
  const { matter, isNew, isOfThem, idle } = subject
  const first = heard.reads[0]?.reading
  const isSad = matter.feeling === 'sad'
  const gentle = isSad && first && gently[first]
  if (gentle) return book.remark(gentle, {}, 'sad')
  const isBanter = matter.isOfYou && (first === 'youDo' || first === 'youCan')
  // Sad news comes first, even when a question to the character follows it
  if (!isOpen(first) && !isBanter && !(isSad && isNew)) return
  // A sad subject isn't mistaken for everyday news: going through a late father's papers isn't tidying up
  const isLight = heard.reads[0]?.told?.feeling === 'plain' && idle < 3
  const isWithin =
    idle === 0 || isOfThem || isLight || isMood(first) || heard.clauses.some(({ asks }) => asks)
  return onAspect(context, subject) ?? (isSad && !isNew && isWithin ? onSubject(context) : undefined)
}
