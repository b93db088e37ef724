import type { Desk } from './answers.ts'
import { isComplaint } from './hearing.ts'
import { linesOf } from './phrasebook.ts'

/** A matter of the character's own life that people like to ask about. */
export interface Matter {
  /** Words that can only mean this, also from somebody who has things of the kind, too. */
  named: RegExp
  /** For whoever only names it. */
  about: string
  /** What they may want to know of it; the first that fits is taken. */
  sides: [asked: RegExp, answer: string][]
}

const invites = /讲讲|说说|聊聊|谈谈|介绍|告诉我|想知道|好奇|多说(点|一点|几句)|想听/

const isOn = (lastReply: string, { about, sides }: Matter) =>
  [about, ...sides.map(([, answer]) => answer)]
    .flatMap(linesOf)
    .some((line) => lastReply.includes(line.replaceAll('|', '\n')))

/** The user asks about the character's own life, or goes on asking about what it has just told of it. */
export function onOwnWorld({ talker, book, standing }: Desk): string | undefined {
  const matters = talker.life?.world ?? []
  const { heard, lastReply } = standing
  if (isComplaint(heard.reads[0]?.reading)) return
  // Whoever speaks of themselves or of somebody else means their own things
  const question = heard.clauses.findLast(
    ({ asks, who, text }) => (asks || invites.test(text)) && who !== 'me' && who !== 'they',
  )?.text
  if (!question) return
  const named = matters.find((matter) => matter.named.test(question))
  const matter = named ?? matters.find((one) => isOn(lastReply, one))
  const answer = matter?.sides.find(([asked]) => asked.test(question))?.[1] ?? named?.about
  return answer && book.say(answer)
}
