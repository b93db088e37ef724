import type { ReplyContext } from './context.ts'
import { isComplaint } from './hearing.ts'
import { linesOf } from './phrasebook.ts'
import type { Matter } from './phrases/ownLife.ts'

const invites = /讲讲|说说|聊聊|谈谈|介绍|告诉我|想知道|好奇|多说(点|一点|几句)|想听/
/** Follow-up questions: "几趟", "现在呢", "送我一个吧". */
const asksOn =
  /^(然后|后来|结果|接着)|几|多(少|高|大|长|旧|老|重|贵|深)|贵姓|^(那|也)*(送|带|给|教)我|[呢呗吧]$/
/** Somebody else's or the user's part in what was told: "他凶吗", "有人来过吗", "我能去看看吗". */
const isOfTold =
  /^(那|所以|后来|现在|今天)*([他她它](?!的?(妈|爸|老|男|女|朋友|同))|有人|客人|我们?(能|可以|想|要是))/
const LONGEST_ASKING_ON = 12

/** Looks back this far, so that a laugh or a "wow" in between doesn't end a topic. */
const LOOK_BACK = 5

/** The topic that the character spoke of last. */
function toldOfLast({ talker, book }: ReplyContext): Matter | undefined {
  let [last, age] = [undefined as Matter | undefined, LOOK_BACK + 1]
  for (const matter of talker.life?.world ?? []) {
    for (const line of [matter.about, ...matter.sides.map(([, answer]) => answer)].flatMap(linesOf)) {
      const said = book.lastSaid(line.split('|').at(-1) ?? line)
      if (said < age) [last, age] = [matter, said]
    }
  }
  return last
}

/** The user asks about the character's own life, or goes on asking about what it has told of it. */
export function onOwnWorld(context: ReplyContext): string | undefined {
  const { talker, book, situation } = context
  const { heard, subject } = situation
  if (isComplaint(heard.reads[0]?.reading)) return
  // No anecdotes for a user who is sad
  if (heard.feeling === 'sad' || subject?.matter.feeling === 'sad') return
  const told = toldOfLast(context)
  const clause = heard.clauses.findLast(({ asks, who, text }) => {
    const goesOn = told !== undefined && text.length < LONGEST_ASKING_ON
    const isAsked = asks || invites.test(text) || (goesOn && asksOn.test(text))
    return isAsked && (!who || who === 'you' || (goesOn && isOfTold.test(text)))
  })
  if (!clause) return
  // The parser prefixes "you" to a follow-up question, so that is cut off again
  const question = heard.text.includes(clause.text) ? clause.text : clause.text.slice(1)
  const named = talker.life?.world.find((matter) => matter.named.test(question))
  const side = (named ?? told)?.sides.find(([asked]) => asked.test(question))
  const answer = side?.[1] ?? named?.about
  return answer && book.say(answer)
}
