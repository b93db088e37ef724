import type { Fact, FactKind } from '../../store/facts.ts'
import { factWords } from '../factWords.ts'
import type { Scene } from '../scene.ts'
import type { Standing } from './conversation.ts'
import { jokes, riddles } from './games.ts'
import type { AboutSelf, Topic } from './manner.ts'
import { beginStory, photo, song } from './offers.ts'
import { partOfDay } from './ownLife.ts'
import type { Phrasebook } from './phrasebook.ts'
import { heavy, type Read, type Reading } from './readings.ts'
import type { Talker } from './whoTalks.ts'

/** Everything that a reply is made of. */
export interface Desk {
  scene: Scene
  talker: Talker
  book: Phrasebook
  standing: Standing
}

/** What the user's question asks for, most telling first. */
const asked: [kind: FactKind, words: RegExp][] = [
  ['birthday', /生日/],
  ['pet', /养|宠物|猫|狗/],
  ['job', /工作|做什么|做啥|职业/],
  ['place', /住|哪里人|在哪|城市/],
  ['dislikes', /不喜欢|讨厌/],
  ['likes', /喜欢|爱/],
  ['plan', /计划|打算|要去|要做/],
  ['name', /名字|叫什么/],
]

function rememberedFor(text: string, facts: Fact[]): string | undefined {
  const wanted = asked.find(([, words]) => words.test(text))?.[0]
  // "Do you remember me?" names nothing
  const fact = facts.find(({ kind }) => (wanted ? kind === wanted : kind !== 'plan'))
  return fact && factWords[fact.kind](fact.value)
}

const timeOf = (now: number) =>
  new Date(now).toLocaleTimeString('zh-CN', { hour: 'numeric', minute: '2-digit', hour12: false })
const dateOf = (now: number) =>
  new Date(now).toLocaleDateString('zh-CN', { month: 'long', day: 'numeric', weekday: 'long' })

/** Names of dishes only: "吃饭了" and "吃什么" name none. */
const noDish = /^[饭了不得什啥的药亏惊苦醋力早晚午完过点]|[我你他她的吗]/

/** More for someone who goes on about what weighs on them. */
export function comfort(burden: Reading, { manner }: Talker, book: Phrasebook) {
  const hasWordsOfItsOwn = burden === 'anxious' || burden === 'sick'
  return book.say(hasWordsOfItsOwn && book.chance(0.7) ? manner.replies[burden] : manner.replies.comfort)
}

/** What the character says to one thing that the user does. */
export function answerTo({ reading, x }: Read, { scene, talker, book, standing }: Desk): string | undefined {
  const { life, about } = talker
  const { replies } = talker.manner
  const { now, mood, userName, facts } = scene
  if (reading in about) return book.say(about[reading as AboutSelf])
  switch (reading) {
    case 'askName':
      return userName ? book.say(replies.knowsName, { x: userName }) : book.say(replies.knowsNot)
    case 'askFacts': {
      const known = rememberedFor(standing.text, facts)
      return known ? book.say(replies.knows, { x: known }) : book.say(replies.knowsNot)
    }
    case 'time':
      return book.say(replies.clock, { x: timeOf(now) })
    case 'date':
      return book.say(replies.clock, { x: dateOf(now) })
    case 'doing':
      return book.say(life ? life.doing[partOfDay(now)] : replies.doing)
    case 'howAreYou':
      return book.say(mood < 0.4 ? replies.low : replies.howAreYou)
    case 'photo':
      return photo(scene, talker, book) ?? book.say(replies.photoNot)
    case 'selfie': {
      const [, shown] = photo(scene, talker, book)?.split(/\n(?=!\[)/) ?? []
      return [book.say(replies.selfie), shown].filter(Boolean).join('\n')
    }
    case 'song':
      return song(talker, book) ?? book.say(replies.songNot)
    case 'joke':
      return book.say(replies.joke, { joke: book.say(jokes) })
    case 'story':
      return beginStory(talker, book) ?? book.say(replies.storyNot)
    case 'game':
      return book.say(replies.riddle, { x: book.say(riddles.map(([question]) => question)) })
    case 'food':
      return book.say(replies.food, { x: x && !noDish.test(x) ? x : undefined })
    default:
      return heavy.has(reading) && standing.burden && book.chance(0.6)
        ? comfort(standing.burden, talker, book)
        : book.say(replies[reading as Topic], { x })
  }
}

/** Both sides of "A 还是 B", or what someone wonders whether to do. */
export function decisionFor(text: string, { talker, book }: Desk): string | undefined {
  const { replies } = talker.manner
  const [, x, y] =
    /(?:^|[，。！？\s]|选|吃|喝|去|是|要)([\p{Script=Han}\w]{1,8}?)[，,]?还是([\p{Script=Han}\w]{1,8}?)(?=$|[，。！？!?吗呢呀啊好])/u.exec(
      text,
    ) ?? []
  if (x && y) return book.say(replies.choice, { x, y })
  const [, doubt] =
    /(?:要不要|该不该|能不能|可不可以|应不应该|我(?:应该|该|可以|能))(?!我|你|怎)([\p{Script=Han}\w]{2,10}?)(?=$|[，。！？!?吗呢呀啊])/u.exec(
      text,
    ) ?? []
  return doubt && book.say(replies.should, { x: doubt })
}

/** A short stretch of the message that can be quoted back. */
export function quotable(text: string, least = 4): string | undefined {
  return text
    .split(/[，。！？!?…~～\s,.;；、"“”]+/)
    .map((clause) =>
      clause
        .replace(/^(但是|可是|然后|就是|其实|因为|所以|而且|反正|感觉|我觉得)+/, '')
        .replace(/[了啦呀吧啊呢的]+$/, ''),
    )
    .filter(
      (clause) => clause.length >= least && clause.length <= 12 && /^[\p{Script=Han}\w]+$/u.test(clause),
    )
    .sort((one, other) => other.length - one.length)[0]
}

/** A short answer without its wrapping: "应该是雨声吧" is 雨声. */
export function bareAnswer(text: string): string | undefined {
  const words = text
    .replace(/^(嗯+|啊|我|那|就|应该|可能|大概|肯定|当然|一定|选|想|会|是|喜欢|更)+/, '')
    .replace(/[吧呀啦啊呢了的哈～~。！!，,\s]+$/, '')
  const isBare =
    words.length > 0 && words.length <= 8 && /^[\p{Script=Han}\w]+$/u.test(words) && !/[你我]/.test(words)
  return isBare ? words : undefined
}
