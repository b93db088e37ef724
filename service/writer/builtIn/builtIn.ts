import type { FactKind } from '../../store/facts.ts'
import { factsIn } from '../facts.ts'
import type { Scene } from '../scene.ts'
import { answerTo, bareAnswer, comfort, type Desk, decisionFor, quotable } from './answers.ts'
import { standingOf } from './conversation.ts'
import type { AboutSelf, Topic } from './manner.ts'
import { beginStory, petName, photo, recall, somethingOfItsOwn } from './offers.ts'
import { partOfDay } from './ownLife.ts'
import { phrasebook } from './phrasebook.ts'
import { heavy, type Read, type Reading, readingsOf, terse } from './readings.ts'
import { talkerOf } from './whoTalks.ts'

/** The user is leaving: nothing is added that would hold them. */
const partings = new Set<Reading>(['night', 'bye', 'busy'])

/** Answered even in the middle of a story or in place of an answer. */
const urgent = new Set<Reading>([
  ...heavy,
  ...partings,
  ...(['money_gift', 'gift', 'takeout', 'askName', 'askFacts', 'isAi', 'whoAreYou', 'yourAge'] as const),
  ...(['yourJob', 'yourLove', 'yourFamily', 'yourPlace', 'yourLikes', 'likeMe', 'missMe', 'love'] as const),
  ...(['photo', 'song', 'joke', 'game', 'sleepless', 'ate', 'awake', 'doing', 'howAreYou', 'rude'] as const),
  ...(['time', 'date', 'advice', 'tired', 'angry'] as const),
])

/** Short words about these may be the answer to a question. */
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
  ...(['dream', 'sport', 'gaming', 'chores', 'look', 'mishap', 'moved', 'happy', 'tired'] as const),
])

/** Light talk goes on beside a heavy thing; everything else is part of it. */
const light = new Set<Reading>([
  'thanks',
  'laugh',
  'happy',
  'praise',
  'hello',
  'morning',
  'back',
  'moved',
  'story',
])

const told: Record<FactKind, Topic> = {
  name: 'toldName',
  likes: 'toldLikes',
  dislikes: 'toldDislikes',
  job: 'toldJob',
  place: 'toldPlace',
  pet: 'toldPet',
  birthday: 'toldBirthday',
  plan: 'toldPlan',
}

/** What "and you?" asks for after such news. */
const returned: Partial<Record<FactKind, AboutSelf>> = {
  name: 'whoAreYou',
  likes: 'yourLikes',
  job: 'yourJob',
  place: 'yourPlace',
}

const isQuestion = (text: string) =>
  /[？?]\s*$|[吗呢]\s*$|^(为什么|怎么|什么|谁|哪|多少|是不是|有没有|能不能|可不可以)/.test(text)

const offeredStory = /听吗|听不听|跟你说个|猜我碰到|说个怪事|碰上个事|有件旧事|有件事/
const offeredRiddle = /猜个?谜|快问快答/

const dayOf = (at: number, now: number) => {
  const days = Math.round(
    (new Date(now).setHours(0, 0, 0, 0) - new Date(at).setHours(0, 0, 0, 0)) / 86_400_000,
  )
  if (days < 3) return ['今天', '昨天', '前天'][days]
  return new Date(at).toLocaleDateString('zh-CN', { month: 'long', day: 'numeric' })
}

/** The old line that the user was looking for. */
function lookedUp({ scene, talker, book }: Desk): string | undefined {
  const { found, now } = scene
  if (!found) return
  const line = found.at(-1)
  if (!line) return book.say(talker.manner.replies.foundNot)
  const who = line.role === 'user' ? '你' : '我'
  return book.say(talker.manner.replies.found, {
    when: dayOf(line.at, now),
    who,
    x: line.content.slice(0, 80),
  })
}

function guessAt({ standing, talker, book }: Desk, isUrgent: boolean): string | undefined {
  const { riddle, text } = standing
  const { replies } = talker.manner
  if (!riddle) return
  if (riddle.accepted.test(text)) return book.say(replies.right, { x: riddle.answer })
  if (/不知道|猜不|答案|告诉|放弃|投降|公布|不会|想不出/.test(text) || riddle.guesses > 2) {
    return book.say(replies.tell, { x: riddle.answer })
  }
  return isUrgent || text.length > 14 ? undefined : book.say(replies.wrong)
}

const isCurious = (text: string) =>
  /^(然后|后来|接着|继续|结果|再然后|之后|快说|快讲)[^，。]{0,4}$/.test(text.trim())

/** The user goes along with what the character has begun: a story, a question, an offer. */
function threadOf(desk: Desk, first: Reading | undefined): string | undefined {
  const { standing, talker, book } = desk
  const { text, lastReply, question, story } = standing
  const { replies } = talker.manner
  const isTerse = first === undefined ? text.length < 13 : terse.has(first)
  if (story && (isCurious(text) || (story.isRecent && (isTerse || isQuestion(text))))) {
    if (story.nextPart) return story.nextPart.replaceAll('|', '\n')
    if (story.isRecent) return book.say(replies.storyEnd)
  }
  if (isCurious(text)) return book.say(replies.noMore)
  if (question && (first === undefined || isTerse || (mayAnswer.has(first) && text.length < 8))) {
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

/** "好累啊，你在干嘛？" wants two answers. */
function secondRead(text: string, first: Reading): Read | undefined {
  const clauses = text.split(/[，。！!～~\n\s]+/).filter(Boolean)
  if (clauses.length < 2 || partings.has(first)) return
  const asked = readingsOf(clauses.at(-1) ?? '').find(
    ({ reading }) => urgent.has(reading) && !heavy.has(reading),
  )
  return asked && asked.reading !== first ? asked : undefined
}

function mainReply(desk: Desk, reads: Read[]): string | undefined {
  const { scene, talker, book, standing } = desk
  const { text, burden } = standing
  const { replies } = talker.manner
  const [first] = reads
  const isUrgent = reads.some(({ reading }) => urgent.has(reading))

  const guess = guessAt(desk, isUrgent)
  if (guess) return guess
  const fact = isUrgent ? undefined : factsIn(text, scene.now)[0]
  // "I like rain" may answer a question; a name is always news
  const thread = isUrgent || (fact && fact.kind !== 'likes') ? undefined : threadOf(desk, first?.reading)
  if (thread) return thread
  if (burden && first && !isUrgent && !light.has(first.reading) && text.length > 6)
    return comfort(burden, talker, book)
  const decision = decisionFor(text, desk)
  if (decision) return decision

  if (fact) {
    const x = fact.kind === 'pet' ? petName(fact.value) : fact.value
    const answer = book.say(replies[told[fact.kind]], { x })
    const asked = /你呢/.test(text) ? returned[fact.kind] : undefined
    return asked ? [answer?.split('\n')[0], book.say(talker.about[asked])].join('\n') : answer
  }
  if (first) {
    const second = secondRead(text, first.reading)
    const answer = answerTo(first, desk)
    return second ? [answer?.split('\n')[0], answerTo(second, desk)].join('\n') : answer
  }
  if (isQuestion(text)) return book.say(replies.unsure)
  if (burden) return comfort(burden, talker, book)
  const x = text.length < 7 ? quotable(text, 1) : undefined
  return x ? book.say(replies.fragment, { x }) : book.say(replies.listen, { said: quotable(text) })
}

const endsWithQuestion = (text: string) => /[？?][^\n]{0,3}$/.test(text)

export function reply(scene: Scene): string {
  const talker = talkerOf(scene.character)
  const book = phrasebook(scene)
  const standing = standingOf(scene, talker)
  const desk = { scene, talker, book, standing }
  const { replies, eager } = talker.manner
  const { text } = standing

  const sought = lookedUp(desk)
  if (sought) return sought
  const isSticker =
    /^\s*(\[表情：[^\]]+\]\s*)+$/.test(text) ||
    scene.lines.at(-1)?.images?.some((address) => address.includes('/stickers/'))
  if (isSticker) return book.say(replies.sticker) ?? ''
  if (!text.trim()) return book.say(replies.picture) ?? ''

  const reads = readingsOf(text)
  const main = mainReply(desk, reads) ?? book.say(replies.listen) ?? ''
  const first = reads[0]?.reading
  if (first === 'bored') return `${main}\n${somethingToDo(desk)}`
  if (first && first in talker.about && book.chance(0.5)) return `${main}\n${book.say(replies.andYou)}`
  const isStory = talker.life?.stories.flat().some((part) => main.includes(part.replaceAll('|', '\n')))
  const isFull = main.split('\n').length > 2 || endsWithQuestion(main) || standing.riddle || isStory
  const isSerious =
    standing.burden || reads.some(({ reading }) => heavy.has(reading) || partings.has(reading))
  if (isFull || isSerious) return main
  // A short answer would leave both waiting for the other to speak
  const share = first && terse.has(first) ? 0.85 : eager
  const more = book.chance(share) ? somethingOfItsOwn(scene, talker, standing, book) : undefined
  // More than four messages at once are a speech
  return more && `${main}\n${more}`.split('\n').length < 5 ? `${main}\n${more}` : main
}

function somethingToDo(desk: Desk) {
  const story = desk.book.chance(0.5) ? beginStory(desk.talker, desk.book) : undefined
  return story ?? answerTo({ reading: 'game' }, desk)
}

const greetings = {
  morning: 'greetMorning',
  day: 'greetDay',
  evening: 'greetEvening',
  night: 'greetLate',
} as const

/** The first words after a quiet time. */
export function greeting(scene: Scene): string {
  const talker = talkerOf(scene.character)
  const book = phrasebook(scene)
  const hello = book.say(talker.manner.replies[greetings[partOfDay(scene.now)]]) ?? ''
  const remembered = scene.lines.length > 0 && book.chance(0.6) ? recall(scene, talker, book) : undefined
  return remembered ? `${hello.split('\n')[0]}\n${remembered}` : hello
}

/** One more thought after the conversation has come to rest. */
export function followUp(scene: Scene): string {
  const talker = talkerOf(scene.character)
  const book = phrasebook(scene)
  const { replies } = talker.manner
  const isHeavy = scene.lines
    .slice(-8)
    .some(
      ({ role, content }) => role === 'user' && readingsOf(content).some(({ reading }) => heavy.has(reading)),
    )
  if (!isHeavy && book.chance(0.3)) {
    const shown = photo(scene, talker, book)
    if (shown) return shown
  }
  const moments = book.fresh(talker.life?.moments ?? replies.moment.split('\n').filter(Boolean))
  return (
    (!isHeavy && moments.length && book.chance(0.5) ? book.say(moments) : book.say(replies.followUp)) ?? ''
  )
}

/** Three things that the user might say next. */
export function suggestions(scene: Scene): string[] {
  const part = partOfDay(scene.now)
  const hour = {
    morning: '早，今天要出门',
    day: '刚忙完，歇一会儿',
    evening: '今天有点累',
    night: '还没睡着',
  }[part]
  return ['你在干嘛？', hour, '给我讲个故事吧']
}
