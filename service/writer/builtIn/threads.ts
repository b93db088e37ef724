import { factsIn } from '../facts.ts'
import { answerTo } from './answers.ts'
import type { ReplyContext } from './context.ts'
import { isNews, isSign, type Read } from './hearing.ts'
import { beginStory, shareWords } from './offers.ts'
import { asksSomething } from './phrasebook.ts'

const isCurious = (text: string) =>
  /^还有(呢|吗)[？?]?$|^(那|哈+)?(然后|后来|接着|继续|结果|再然后|之后|接下来)(呢|怎么|咋)?(样|了|说|讲)?[啊呀嘛？?！!。]*$|^快(说|讲)/.test(
    text,
  )

/** The user's guess at an open riddle. */
export function guessAt({ standing, talker, book }: ReplyContext, isElsewhere: boolean): string | undefined {
  const { riddle } = standing
  const { text } = standing.heard
  const { replies } = talker.manner
  if (!riddle) return
  if (riddle.accepted.test(text)) return book.say(replies.right, { x: riddle.answer })
  if (isElsewhere || text.length > 14) return
  const hasGivenUp = /不知道|猜不|答案|告诉|放弃|投降|公布|不会|想不出/.test(text) || riddle.guesses > 2
  return hasGivenUp ? book.say(replies.reveal, { x: riddle.answer }) : book.say(replies.wrong)
}

function storyFor(
  { standing, talker, book }: ReplyContext,
  first: Read['reading'] | undefined,
): string | undefined {
  const { lastReply, story, heard } = standing
  if (!story) return
  const isListening = isSign(first)
    ? first !== 'no'
    : first === undefined && heard.text.length < 20 && shareWords(heard.text, lastReply)
  if (!isCurious(heard.text) && !(story.isRecent && isListening)) return
  if (story.nextPart) return story.nextPart.replaceAll('|', '\n')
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

/** Of these the character can give another one that fits better. */
const again = new Set<Read['reading']>(['song', 'photo', 'joke', 'poem', 'recommend', 'nickname', 'blessing'])

/** "A quiet one", "not too long": more words to what was wished for just before. */
function refinement(context: ReplyContext): string | undefined {
  const { heard, wish } = context.standing
  const isMore =
    heard.text.length < 10 &&
    !heard.clauses.some(({ asks }) => asks) &&
    /^(最好|就|是)?(要|不要|别|不许|得|来|给)|的$/.test(heard.text)
  if (!wish || !isMore) return
  const other = again.has(wish) && answerTo({ reading: wish, clause: -1, isTheirs: false }, context)
  return other || context.book.say(context.talker.manner.replies.refined)
}

/** The user goes along with what the character has begun: a story, a question, an offer. */
export function threadOf(context: ReplyContext, first: Read['reading'] | undefined): string | undefined {
  const { standing, talker, book } = context
  const { replies } = talker.manner
  const { lastReply, opener, heard } = standing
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
  const isYesOrNo =
    asksSomething(question) &&
    /[吗吧么没][？?！!]|是不是|有没有|(?<same>\p{Script=Han})不\k<same>/u.test(question)
  const plain = everyday.find(({ ask }) => ask.test(question))
  if (plain?.no.test(text)) return book.say(replies[plain.replies[1]])
  if (plain?.yes.test(text)) return book.say(replies[plain.replies[0]])
  const isYes = first === 'yes' || /^(嗯+|有点|有一点|是有点)[啊吧的]*$/.test(text)
  if (isYesOrNo && !standing.burden && (isYes || first === 'no'))
    return book.say(isYes ? replies.confirmed : replies.denied)
  const isPlain = first === undefined || first === 'told' || isSign(first) || isNews(first)
  // Whoever tells what they live on doesn't answer a riddle about cats
  if (!isPlain || !opener?.fits.test(text) || factsIn(text, context.scene.now).length) return
  return book.say(opener.replies, { x: text.length < 9 ? text.replace(/[吧呀啊。！!～~]+$/, '') : undefined })
}
