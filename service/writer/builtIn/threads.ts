import { answerTo, bareAnswer, type Desk } from './answers.ts'
import { beginStory } from './offers.ts'
import { type Reading, terse } from './readings.ts'

const DAY = 24 * 3600_000

/** Short words about these may be the answer to a question of the character. */
const mayAnswer = new Set<Reading>([
  ...terse,
  ...([
    'food',
    'show',
    'work',
    'study',
    'travel',
    'weather',
    'money',
    'pet',
    'family',
    'past',
    'friend',
  ] as const),
  ...([
    'dream',
    'sport',
    'gaming',
    'chores',
    'look',
    'mishap',
    'moved',
    'happy',
    'tired',
    'commute',
  ] as const),
])

export const isQuestion = (text: string) =>
  /[？?]|[吗呢]\s*$|几点|什么|怎么|哪[里儿个天些]|谁|多少|为什么|干嘛|是不是|有没有|能不能|可不可以/.test(
    text.replace(/没什么|什么都|不怎么|怎么都|谁都|谁说不是/g, ''),
  )

const isCurious = (text: string) =>
  /^(然后|后来|接着|继续|结果|再然后|之后|快说|快讲)[^，。]{0,4}$/.test(text.trim())

const offeredStory = /听吗|听不听|跟你说个|猜我碰到|说个怪事|碰上个事|有件旧事|有件事/
const offeredRiddle = /猜个?谜|快问快答/

/** The message takes up words of the reply before it. */
function takesUp(text: string, lastReply: string) {
  const words = text.replace(/[^\p{Script=Han}]|[我你他她它的了是在不这那有]/gu, ' ').split(/\s+/)
  return words.some((word) =>
    Array.from(word).some((_, at) => at > 0 && lastReply.includes(word.slice(at - 1, at + 1))),
  )
}

function dayOf(at: number, now: number) {
  const days = Math.round((new Date(now).setHours(0, 0, 0, 0) - new Date(at).setHours(0, 0, 0, 0)) / DAY)
  if (days < 3) return ['今天', '昨天', '前天'][days]
  return new Date(at).toLocaleDateString('zh-CN', { month: 'long', day: 'numeric' })
}

/** The old line that the user was looking for. */
export function lookedUp({ scene, talker, book }: Desk): string | undefined {
  const { found, now } = scene
  const { replies } = talker.manner
  if (!found) return
  const line = found.at(-1)
  if (!line) return book.say(replies.foundNot)
  const who = line.role === 'user' ? '你' : '我'
  return book.say(replies.found, { when: dayOf(line.at, now), who, x: line.content.slice(0, 80) })
}

/** The user's guess at an open riddle. */
export function guessAt({ standing, talker, book }: Desk, isUrgent: boolean): string | undefined {
  const { riddle, text } = standing
  const { replies } = talker.manner
  if (!riddle) return
  if (riddle.accepted.test(text)) return book.say(replies.right, { x: riddle.answer })
  if (/不知道|猜不|答案|告诉|放弃|投降|公布|不会|想不出/.test(text) || riddle.guesses > 2) {
    return book.say(replies.tell, { x: riddle.answer })
  }
  return isUrgent || text.length > 14 ? undefined : book.say(replies.wrong)
}

function storyFor(desk: Desk, isTerse: boolean): string | undefined {
  const { standing, talker, book } = desk
  const { text, lastReply, story } = standing
  if (!story) return
  const isListening = isTerse || text.length < 6 || (text.length < 20 && takesUp(text, lastReply))
  if (!isCurious(text) && !(story.isRecent && isListening)) return
  if (story.nextPart) return story.nextPart.replaceAll('|', '\n')
  return story.isRecent ? book.say(talker.manner.replies.storyEnd) : undefined
}

/** The user goes along with what the character has begun: a story, a question, an offer. */
export function threadOf(desk: Desk, first: Reading | undefined): string | undefined {
  const { standing, talker, book } = desk
  const { text, lastReply, question } = standing
  const isTerse = first !== undefined && terse.has(first)
  const story = storyFor(desk, isTerse)
  if (story) return story
  if (isCurious(text)) return book.say(talker.manner.replies.noMore)

  const isAnswer =
    isTerse || (text.length < 13 && !isQuestion(text) && (first === undefined || mayAnswer.has(first)))
  if (question && isAnswer) {
    const answers = question.slice(1)
    const none = answers.pop() ?? ''
    const hasNone =
      first === 'no' || first === 'hm' || first === 'dots' || /不知道|没有|想不(起来|到)/.test(text)
    return hasNone ? book.say([none]) : book.say(answers, { x: bareAnswer(text) })
  }
  if (first === 'yes' || first === 'hm') {
    if (offeredRiddle.test(lastReply)) return answerTo({ reading: 'game' }, desk)
    if (offeredStory.test(lastReply)) return beginStory(talker, book)
  }
}
