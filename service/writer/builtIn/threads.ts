/*
 * Answers short follow-ups to something the character began, such as a riddle, a story, a question
 * or an offer. threadOf tries a refined request first, then the story, then the last line of the
 * previous reply, and the first step that yields text wins; undefined means that nothing here
 * applies. guessAt handles an open riddle on its own and isn't called by threadOf. Both take the
 * state of the talk from context.situation and get most wordings from book.say.
 */
import { factsIn } from '../facts.ts'
import { answerTo } from './answers.ts'
import type { ReplyContext } from './context.ts'
import { isAcknowledgement, isNews, type Read } from './hearing.ts'
import { beginStory, shareWords } from './offers.ts'
import { asksSomething } from './phrasebook.ts'

const isCurious = (text: string) =>
  /^还有(呢|吗)[？?]?$|^(那|哈+)?(然后|后来|接着|继续|结果|再然后|之后|接下来)(呢|怎么|咋)?(样|了|说|讲)?[啊呀嘛？?！!。]*$|^快(说|讲)/.test(
    text,
  )

/** The user's guess at an open riddle. */
export function guessAt({ situation, talker, book }: ReplyContext, isElsewhere: boolean): string | undefined {
  const { riddle } = situation
  const { text } = situation.heard
  const { replies } = talker.manner
  if (!riddle) return
  // Tested before the length limit, so a long message that contains the answer still counts as
  // right.
  if (riddle.accepted.test(text)) return book.say(replies.right, { x: riddle.answer })
  if (isElsewhere || text.length > 14) return
  // Once riddle.guesses is 3 or more, a wrong guess gets the solution even if the user hasn't
  // given up.
  const hasGivenUp = /不知道|猜不|答案|告诉|放弃|投降|公布|不会|想不出/.test(text) || riddle.guesses > 2
  return hasGivenUp ? book.say(replies.reveal, { x: riddle.answer }) : book.say(replies.wrong)
}

function storyFor(
  { situation, talker, book }: ReplyContext,
  first: Read['reading'] | undefined,
): string | undefined {
  const { lastReply, story, heard } = situation
  if (!story) return
  // A "no" is no sign of listening. A message without a reading counts if it has fewer than 20
  // characters and shares words with the last reply.
  const isListening = isAcknowledgement(first)
    ? first !== 'no'
    : first === undefined && heard.text.length < 20 && shareWords(heard.text, lastReply)
  if (!isCurious(heard.text) && !(story.isRecent && isListening)) return
  if (story.nextPart) return story.nextPart.replaceAll('|', '\n')
  // An older story that has run out gives undefined, so threadOf answers a curious message with
  // noMore.
  return story.isRecent ? book.say(talker.manner.replies.storyEnd) : undefined
}

/** Everyday questions of the character, with what a yes and a no to them call for. */
const everyday = [
  {
    ask: /(吃.{0,6}了|饭呢|饭吃|吃东西).{0,3}[？?！!]/,
    yes: /^(吃|嗯|对|刚|早就)|吃(过|完)?了/,
    no: /^(还|都)?(没|不)(有|吃|呢|想吃|饿|太想吃)?[呢啊。]*$|没吃/,
    replies: ['hasEaten', 'notEaten'],
  },
  {
    ask: /好(一)?(点|些).{0,3}[？?！!]/,
    yes: /好(多|一点|点|些)了|嗯|还行|还好/,
    no: /^(还)?(没|不)/,
    replies: ['isBetter', 'notBetter'],
  },
] as const

/** Requests that can be refined, and answered with another item. */
const again = new Set<Read['reading']>(['song', 'photo', 'joke', 'poem', 'recommend', 'nickname', 'blessing'])

/** Refinements of the previous request: "a quiet one", "not too long". */
function refinement(context: ReplyContext): string | undefined {
  const { heard, wish } = context.situation
  const isMore =
    heard.text.length < 10 &&
    !heard.clauses.some(({ asks }) => asks) &&
    /^(最好|就|是)?(要|不要|别|不许|得|来|给)|的$/.test(heard.text)
  if (!wish || !isMore) return
  // The wish stems from an earlier request, so -1 points to no clause of this message.
  const other = again.has(wish) && answerTo({ reading: wish, clause: -1, isTheirs: false }, context)
  return other || context.book.say(context.talker.manner.replies.refined)
}

/** The reply when the user follows up on what the character began: a story, a question, an offer. */
export function threadOf(context: ReplyContext, first: Read['reading'] | undefined): string | undefined {
  const { situation, talker, book } = context
  const { replies } = talker.manner
  const { lastReply, opener, heard } = situation
  const { text, clauses } = heard
  const more = refinement(context)
  if (more) return more
  const story = storyFor(context, first)
  if (story) return story
  if (isCurious(text)) return book.say(replies.noMore)

  const question = lastReply.split('\n').at(-1) ?? ''
  if (/听吗|听不听/.test(question) && (first === 'yes' || first === 'hm')) {
    return beginStory(talker, book) ?? answerTo({ reading: 'joke', clause: -1, isTheirs: false }, context)
  }
  if (clauses.some(({ asks }) => asks) || text.length > 14) return
  // The named group finds a character repeated around 不, as in 好不好.
  const isYesOrNo =
    asksSomething(question) &&
    /[吗吧么没][？?！!]|是不是|有没有|(?<same>\p{Script=Han})不\k<same>/u.test(question)
  const plain = everyday.find(({ ask }) => ask.test(question))
  // No is tested before yes: "没吃饭，吃了点水果" matches both patterns and has to count as not eaten.
  if (plain?.no.test(text)) return book.say(replies[plain.replies[1]])
  if (plain?.yes.test(text)) return book.say(replies[plain.replies[0]])
  const isYes = first === 'yes' || /^(嗯+|有点|有一点|是有点)[啊吧的]*$/.test(text)
  if (isYesOrNo && !situation.burden && (isYes || first === 'no'))
    return book.say(isYes ? replies.confirmed : replies.denied)
  const isPlain = first === undefined || first === 'told' || isAcknowledgement(first) || isNews(first)
  // A message that states a fact about the user isn't an answer to the question
  if (!isPlain || !opener?.fits.test(text) || factsIn(text, context.scene.now).length) return
  // Up to 8 characters are quoted back without closing particles: "看书吧。" gives "看书". From 9 to 14,
  // x stays undefined.
  return book.say(opener.replies, { x: text.length < 9 ? text.replace(/[吧呀啊。！!～~]+$/, '') : undefined })
}
