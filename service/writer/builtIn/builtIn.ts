import type { FactKind } from '../../store/facts.ts'
import { factsIn } from '../facts.ts'
import type { Scene } from '../scene.ts'
import { answerTo, comfort, type Desk, decisionFor, quotable } from './answers.ts'
import { standingOf } from './conversation.ts'
import type { AboutSelf, Topic } from './manner.ts'
import { beginStory, moment, newSubject, petName, recall } from './offers.ts'
import { partOfDay } from './ownLife.ts'
import { phrasebook } from './phrasebook.ts'
import { heavy, type Read, type Reading, readingsOf, terse } from './readings.ts'
import { guessAt, isQuestion, lookedUp, threadOf } from './threads.ts'
import { talkerOf } from './whoTalks.ts'

/** The user is leaving: nothing is added that would hold them. */
const partings = new Set<Reading>(['night', 'bye', 'busy', 'sleepy', 'enough'])

/** Answered even in the middle of a story or in place of an answer. */
const urgent = new Set<Reading>([
  ...heavy,
  ...partings,
  ...(['money_gift', 'gift', 'takeout', 'askName', 'askFacts', 'isAi', 'whoAreYou', 'yourAge'] as const),
  ...(['yourJob', 'yourLove', 'yourFamily', 'yourPlace', 'yourLikes', 'likeMe', 'missMe', 'love'] as const),
  ...([
    'photo',
    'selfie',
    'song',
    'joke',
    'game',
    'sleepless',
    'ate',
    'awake',
    'doing',
    'howAreYou',
    'rude',
  ] as const),
  ...(['time', 'date', 'advice', 'tired', 'angry', 'close', 'meet', 'stay', 'teach', 'recommend'] as const),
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

/** After these someone has to begin something new. */
const halts = new Set<Reading>([...terse, 'hello', 'morning', 'back', 'thanks', 'moved', 'pity', 'bored'])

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

/** "好累啊，你在干嘛？" wants two answers. */
function secondRead(text: string, first: Reading): Read | undefined {
  const clauses = text.split(/[，。！!～~\n\s]+/).filter(Boolean)
  if (clauses.length < 2 || partings.has(first)) return
  const asked = readingsOf(clauses.at(-1) ?? '').find(
    ({ reading }) => urgent.has(reading) && !heavy.has(reading),
  )
  return asked && asked.reading !== first ? asked : undefined
}

/** Another line about what they are talking of. */
function moreOnTopic({ talker, book, standing }: Omit<Desk, 'scene'>): string | undefined {
  const { topic } = standing
  const lines = topic ? talker.manner.replies[topic as Topic].split('\n') : []
  const fresh = book.fresh(lines.filter((line) => line && !line.includes('{x}')))
  return fresh.length ? book.say(fresh) : undefined
}

/** For words that say something, but nothing that is known. */
function toStatement({ talker, book, standing }: Desk): string | undefined {
  const { replies } = talker.manner
  const { text, burden } = standing
  if (burden) return comfort(burden, talker, book)
  const same = book.chance(0.7) ? moreOnTopic({ talker, book, standing }) : undefined
  if (same) return same
  if (text.length > 9)
    return book.say(replies.listen, { said: book.chance(0.4) ? quotable(text) : undefined })
  const x = text.length < 5 && book.chance(0.4) ? quotable(text, 1) : undefined
  return x ? book.say(replies.fragment, { x }) : book.say(replies.short)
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
  const isPartOfBurden = burden && first && !isUrgent && !light.has(first.reading) && text.length > 6
  if (isPartOfBurden) return comfort(burden, talker, book)
  const decision = decisionFor(text, desk)
  if (decision) return decision

  if (fact) {
    const x = fact.kind === 'pet' ? petName(fact.value) : fact.value
    const answer = book.say(replies[told[fact.kind]], { x })
    const asked = /你呢/.test(text) ? returned[fact.kind] : undefined
    return asked ? [answer?.split('\n')[0], book.say(talker.about[asked])].join('\n') : answer
  }
  // "He plays well" is about him, not about the game
  const aboutSomeone = /^(她|他)/.test(text) && !isUrgent ? moreOnTopic(desk) : undefined
  if (aboutSomeone) return aboutSomeone
  if (first) {
    const second = secondRead(text, first.reading)
    const answer = answerTo(first, desk)
    return second ? [answer?.split('\n')[0], answerTo(second, desk)].join('\n') : answer
  }
  return isQuestion(text) ? book.say(replies.unsure) : toStatement(desk)
}

const endsWithQuestion = (text: string) => /[？?][^\n]{0,3}$/.test(text)

/** More than four messages at once are a speech. */
const joined = (main: string, more: string | undefined) =>
  more && `${main}\n${more}`.split('\n').length < 5 ? `${main}\n${more}` : main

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
  const main = mainReply(desk, reads) ?? book.say(replies.short) ?? ''
  const first = reads[0]?.reading
  if (first === 'bored') return `${main}\n${somethingToDo(desk)}`
  const isStory = talker.life?.stories.flat().some((part) => main.includes(part.replaceAll('|', '\n')))
  const isSerious =
    standing.burden || reads.some(({ reading }) => heavy.has(reading) || partings.has(reading))
  if (isStory || isSerious || standing.riddle || endsWithQuestion(main)) return main

  if (first && first in talker.about) return book.chance(0.5) ? `${main}\n${book.say(replies.andYou)}` : main
  // A short answer would leave both waiting for the other to speak
  const isHalt = first !== undefined && halts.has(first)
  if (isHalt && book.chance(0.85)) {
    // Nobody begins a long story at the door
    const isArriving = first === 'hello' || first === 'morning' || first === 'back'
    return joined(main, newSubject(scene, talker, standing, book, !isArriving))
  }
  return book.chance(eager / 3) ? joined(main, moment(scene, talker, book)) : main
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
  const isHeavy = scene.lines
    .slice(-8)
    .some(
      ({ role, content }) => role === 'user' && readingsOf(content).some(({ reading }) => heavy.has(reading)),
    )
  const own = isHeavy || book.chance(0.4) ? undefined : moment(scene, talker, book)
  return own ?? book.say(talker.manner.replies.followUp) ?? ''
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
