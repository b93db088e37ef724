/*
 * Turns one recognised intent, together with what is known of the conversation, into the words of
 * a reply. `answerTo` goes from the narrow to the general: replies that came with the read, the
 * character's lines about itself, a case for the intent, and at last the lines that bear its name.
 * Undefined means that nothing here fits, and the caller goes on to its next source. Some branches
 * call `answerTo` again with a read made by `simply`, and none of them leads back to itself.
 * Choices and sums are found by patterns in the text, without an intent.
 */
import type { FactKind } from '../../store/chats/facts.ts'
import type { ReplyContext } from './context.ts'
import { echoOf } from './echo.ts'
import { hear, isBurden, isNews, type Read } from './hearing.ts'
import { beginStory, newSubject, photo, song } from './offers.ts'
import { linesOf } from './phrasebook.ts'
import { hardToRead } from './phrases/common.ts'
import { jokes, riddles } from './phrases/games.ts'
import { known } from './phrases/known.ts'
import type { AboutSelf, Topic } from './phrases/manner.ts'
import { feelings, type News, type Reading } from './phrases/readings.ts'
import { quote, recollect } from './recollection.ts'
import { stableYes, tasteFor } from './tastes.ts'
import { partOfDay } from './time.ts'
import { toStatement } from './unmatched.ts'

const timeOf = (now: number) =>
  new Date(now).toLocaleTimeString('zh-CN', { hour: 'numeric', minute: '2-digit', hour12: false })
const dateOf = (now: number) =>
  new Date(now).toLocaleDateString('zh-CN', { month: 'long', day: 'numeric', weekday: 'long' })

/** The advice topic for what the user has been talking about. */
const advice: Partial<Record<Read['reading'], Topic>> = {
  unprepared: 'adviceStudy',
  cantFocus: 'adviceStudy',
  homework: 'adviceStudy',
  eventAhead: 'adviceNerves',
  anxious: 'adviceNerves',
  crush: 'adviceLove',
  breakup: 'adviceLove',
  quarrel: 'adviceLove',
  ignored: 'adviceLove',
  overtime: 'adviceWork',
  scolded: 'adviceWork',
  sleepless: 'adviceSleep',
  slept: 'adviceSleep',
  nagged: 'adviceFamily',
  homesick: 'adviceFamily',
  kidsAway: 'adviceFamily',
}

/** The topic that "and you?" refers to after each kind of news. */
const returned: Partial<Record<News | FactKind, AboutSelf | 'doing' | 'yourWeather'>> = {
  food: 'yourMeal',
  cooked: 'yourMeal',
  hungry: 'yourMeal',
  ateBad: 'yourMeal',
  slept: 'yourSleep',
  sleepless: 'yourSleep',
  sleepy: 'yourSleep',
  homework: 'doing',
  overtime: 'doing',
  rain: 'yourWeather',
  cold: 'yourWeather',
  hot: 'yourWeather',
  fine: 'yourWeather',
  name: 'whoAreYou',
  likes: 'yourLikes',
  job: 'yourJob',
  place: 'yourPlace',
  birthday: 'yourBirthday',
}

/**
 * A read that no clause stands behind. The -1 equals no index, so `isExplained` would leave no
 * clause out, and `isTheirs` false skips the branches about other people.
 */
const simply = (reading: Reading): Read => ({ reading, clause: -1, isTheirs: false })

/**
 * Looks the kind up in `returned` and answers as if the user had asked that: `rain` becomes
 * `yourWeather`. A kind without an entry gives undefined, and callers then use a line of their
 * own. `returned` must not lead to `howAreYou`, which calls this function and would go round in
 * circles.
 */
export function answerBack(kind: News | FactKind | undefined, context: ReplyContext): string | undefined {
  const reading = kind && returned[kind]
  return reading && answerTo(simply(reading), context)
}

/** News that gets the same reply whoever it is about; other news says more about the person than the matter. */
const aboutAnyone = new Set<Read['reading']>(
  'relief pet crush noisy nagged ateBad rain cold hot fine mishap'.split(' ') as News[],
)

/** The user has said what happened, not only how they feel. */
const isExplained = ({ situation }: ReplyContext, place: number) =>
  situation.heard.clauses.some((clause, at) => at !== place && echoOf(clause))

/** The character's reply to one recognised intent. */
export function answerTo(read: Read, context: ReplyContext): string | undefined {
  const { reading, x, who, isTheirs } = read
  const { scene, talker, book, situation } = context
  const { life, about } = talker
  const { replies } = talker.manner
  const { now, mood, userName, character, today } = scene
  const { text, reads } = situation.heard
  const yesOrNo = (isYes: boolean, yes: Topic, no: Topic) => book.say(replies[isYes ? yes : no])

  // Replies that came with the read win over everything below, whatever its reading is.
  if (read.told) return book.remark(read.told.replies, { x, who }, read.told.feeling)
  // The same answer for the whole part of the day, so that lunch doesn't change
  if (reading === 'yourMeal')
    return book.sayAgain(
      about.yourMeal ?? replies.yourMeal,
      `${character.key}/${dateOf(now)}/${partOfDay(now)}`,
    )
  // A character's own lines about itself come before those of its manner. If it has none for this
  // reading, the switch decides.
  const own = about[reading as AboutSelf]
  if (own && reading === 'whoAreYou' && /名字|叫|称呼/.test(text)) {
    // Prefer the lines that actually state the name
    const calling = linesOf(own).filter((line) => line.includes(character.name.slice(-2)))
    // The last two characters of the name suffice for a match, so a line with just the given name
    // counts. If no line has them, a plain sentence gives the full name.
    return book.say(calling.length ? calling : `我叫${character.name}。`)
  }
  if (own) return book.say(own)
  // Grief and `kidsAway` involve another person by nature, so `isTheirs` must not turn them into
  // somebody else's trouble.
  const isTrouble = isTheirs && isBurden(reading) && reading !== 'grief' && reading !== 'kidsAway'
  if (isTrouble) {
    // Anger, scolding, quarrels and being ignored are answered from the text itself, not with the
    // general lines for another's trouble.
    return /气|骂|吵|不理|烦/.test(text) ? toStatement(context) : book.say(replies.theirTrouble, { who })
  }
  // Returning nothing lets `mainReply` try the next read and, if none has an answer, speak about
  // the subject or the text.
  if (isTheirs && isNews(reading) && !aboutAnyone.has(reading)) return

  switch (reading) {
    case 'askName':
      return userName ? book.say(replies.knowsName, { x: userName }) : book.say(replies.knowsNot)
    case 'askSaid': {
      // “我刚才说了什么” asks for the user's own words, “你刚才说了什么” for the character's.
      const side = /我.{0,8}[说问]/.test(text) ? 'user' : 'assistant'
      // The last line is the question itself. Were it kept, the user would get it quoted back.
      const said = scene.lines.slice(0, -1).filter(({ role }) => role === side)
      const line = text.includes('第一句') ? said[0] : said.at(-1)
      return line && quote(line, context)
    }
    case 'askFacts':
      return recollect(context)
    case 'time':
      return book.say(replies.clock, { x: timeOf(now) })
    case 'date':
      return book.say(replies.clock, { x: dateOf(now) })
    case 'doing':
      // A talker with a `life` has doings for the part of the day. Others tell what today's entry
      // holds, and the general lines come last.
      return life
        ? book.say(life.doing[partOfDay(now)])
        : ((today?.doing && book.remark([`${today.doing}。`])) ?? book.say(replies.doing))
    case 'yourWeather':
      return (today?.weather && book.remark([today.weather])) ?? book.say(replies.yourWeather)
    case 'howAreYou': {
      const isReturned = /你.{0,3}[呢咧]/.test(text)
      // News in this message goes before the topic of earlier ones: with `food`, “你呢” is answered
      // with the character's meal. If there is nothing to turn back, the mood decides, and below
      // 0.4 the reply is a low one.
      const news = isReturned ? (reads.map((one) => one.reading).find(isNews) ?? situation.topic) : undefined
      return answerBack(news, context) ?? book.say(mood < 0.4 ? replies.low : replies.howAreYou)
    }
    case 'youLike': {
      const taste = tasteFor(character, x ?? '')
      const likes = taste ? taste === 'likes' : stableYes(character, `like ${x}`)
      return yesOrNo(likes !== text.includes('讨厌'), 'likesIt', 'likesNot')
    }
    case 'youFear': {
      const fears = tasteFor(character, x ?? '') === 'fears' || stableYes(character, `fear ${x}`, 0.3)
      return yesOrNo(fears, 'fearsIt', 'fearsNot')
    }
    case 'youDid':
      return yesOrNo(stableYes(character, `did ${x}`), 'didIt', 'didNot')
    case 'youCan':
      return yesOrNo(stableYes(character, `can ${x}`), 'canDo', 'canNot')
    case 'youDo':
      // "Aren't you bored?" hopes for a no
      return yesOrNo(!x?.startsWith('不') && stableYes(character, `does ${x}`, 0.7), 'affirm', 'deny')
    case 'offended':
      return book.brief(replies.deny)
    // `isExplained` leaves out the clause that names the feeling. A message with no other clause
    // is therefore unexplained and gets the lines for that feeling.
    case 'sad':
    case 'happy':
    case 'annoyed':
      // The user has already said why, so don't ask what happened
      return isExplained(context, read.clause)
        ? toStatement(context, feelings[reading])
        : book.say(replies[reading], { who })
    case 'given':
      return book.say(replies.gift)
    case 'unclear':
      // "I don't understand" may be about a book or film, not about the last reply
      return situation.topic === 'watched' || situation.topic === 'homework'
        ? book.remark(hardToRead)
        : book.say(replies.unclear)
    case 'youAreAi':
      return book.say(replies.isAi)
    case 'honestly':
      return book.say(replies.likeMe)
    case 'teach':
    case 'nickname':
    case 'errand': {
      // The first entry whose pattern matches wins, so a broad pattern placed early in `known`
      // would hide later ones.
      const answer = known.find(([words]) => words.test(text))?.[1]
      return (answer && book.remark([answer])) ?? book.say(replies[reading])
    }
    case 'decide':
      return decisionFor(context) ?? book.say(replies.decide)
    case 'agree':
      // “气不气” and “惨不惨” want agreement that something is bad, so they get other lines than a plain
      // “对吧”.
      return book.say(/[气惨烦贵冤难]不/.test(text) ? replies.bad : replies.agree)
    case 'youKnow':
      return book.say(replies.knowsIt)
    case 'advice': {
      // "What do you do when you can't sleep?" is about sleep as well
      const named = hear(text.replaceAll('你', '我')).reads
      // The order is the priority. If this message names nothing with advice, a burden of
      // `sleepless` gives `adviceSleep` even when the topic is `homework`.
      const talkedOf = [...named.map((one) => one.reading), situation.burden, situation.topic]
      const isOfFamily = /[爸妈爷奶公婆姥姐哥弟妹]/.test(situation.heard.about ?? '')
      // Readings without advice drop out here, and the first that is left decides. A relative in
      // the conversation counts only when none is left.
      const on =
        talkedOf.flatMap((one) => (one && advice[one]) ?? [])[0] ?? (isOfFamily ? 'adviceFamily' : undefined)
      return book.say(replies[on ?? 'advice'])
    }
    case 'photo':
      return photo(scene, talker, book) ?? book.say(replies.photoNot)
    case 'selfie': {
      // Splits before the line that starts with `![`, so the words of the photo are dropped and
      // its picture follows the selfie's own words. Without a photo only those words remain.
      const [, shown] = photo(scene, talker, book)?.split(/\n(?=!\[)/) ?? []
      return [book.say(replies.selfie), shown].filter(Boolean).join('\n')
    }
    case 'song':
      return song(talker, book) ?? book.say(replies.songNot)
    case 'more':
      // `lastGame` gives `joke` or `game` and never `more`, so this goes one level deep.
      return answerTo(simply(lastGame(context)), context)
    case 'joke':
      return book.say(replies.joke, { joke: book.say(jokes) })
    case 'story':
      return beginStory(talker, book) ?? book.say(replies.storyNot)
    case 'game':
      // Only the question is said. `lastGame` later recognises the riddle by this text in the
      // history.
      return book.say(replies.riddle, { x: book.say(riddles.map(([question]) => question)) })
    case 'youFirst':
      return newSubject(scene, talker, situation, book)
    case 'change':
      return [book.brief(replies.enough), newSubject(scene, talker, situation, book)]
        .filter(Boolean)
        .join('\n')
    default: {
      // A reading without a case takes the lines of the topic with the same name. The cast hides a
      // missing one from the type check.
      const lines = replies[reading as Topic]
      return isNews(reading) ? book.sayAnew(lines, { x, who }) : book.say(lines, { x, who })
    }
  }
}

/** "Another one!" after a joke or a riddle. */
function lastGame({ scene }: ReplyContext): 'joke' | 'game' {
  const said = scene.lines.filter(({ role }) => role === 'assistant').map(({ content }) => content)
  const last = (texts: string[]) => said.findLastIndex((one) => texts.some((text) => one.includes(text)))
  // The later of the two wins. What was never said has place -1, so with neither in the history
  // the comparison is false and a joke follows.
  return last(riddles.map(([question]) => question)) > last(jokes) ? 'game' : 'joke'
}

/** Something to pass the time with. */
export const pastime = (context: ReplyContext) =>
  (context.book.chance(0.5) ? beginStory(context.talker, context.book) : undefined) ??
  answerTo(simply('game'), context)

/** Choices that the character advises against. */
const unwise =
  /逃课|翘课|旷课|熬夜|通宵|喝酒|抽烟|断食|找前任|复合|打架|裸辞|不吃(饭|药)|借钱|网贷|作弊|退学|拉黑/

/** Both sides of "A 还是 B", or what someone wonders whether to do. */
export function decisionFor({ talker, book, situation }: ReplyContext): string | undefined {
  const { replies } = talker.manner
  const question = situation.heard.clauses.findLast(({ asks }) => asks)
  // “你去不去” asks what the character will do and wants no advice, and a question about other people
  // isn't the user's choice.
  if (!question || question.who === 'they' || /^你.不/.test(question.text)) return
  // “红的还是蓝的好” gives x “红的” and y “蓝的”. Neither 你 nor 我 may stand in x, so that the person doesn't
  // become part of the option.
  const [, x, y] =
    /(?:^|选|吃|喝|去|是|要|该|喜欢|觉得)([^你我]{1,8}?)(?:好|呢)?还是([^？?]{1,8}?)(?=$|好|[？?吗呢呀啊])/.exec(
      question.text,
    ) ?? []
  // "装备租还是买": the options share a prefix, so only the last character is taken
  if (x && y) return book.say(replies.choice, { x: y.length === 1 ? x.slice(-1) : x, y })
  // The named group makes both verbs agree, as in “去不去”. A question of no such form gives
  // undefined, and the caller answers it in another way.
  if (
    !/可不可以|可以吗|行不行|行吗|要不要|该不该|应不应该|值不值得|(?<same>[去买换吃看学辞留考养])不\k<same>|我(应该|该|可以|是不是(应)?该).{1,12}/.test(
      question.text,
    )
  )
    return
  // “我该不该裸辞” has the form 该不该 and a word from `unwise`, so it gets `shouldNot`.
  return book.say(unwise.test(question.text) ? replies.shouldNot : replies.should)
}

/** "3 乘 7 等于多少" */
export function sumIn(text: string): string | undefined {
  // The lookbehind keeps a match from starting inside a longer number, so seven digits give no
  // sum. Something has to end the sum as well: “3-4月” is a range of months and doesn't match.
  const [, one, operator = '', other] =
    /(?<!\d)(\d{1,6}(?:\.\d{1,4})?)\s*(\+|-|\*|×|x|\/|÷|加|减|乘以?|除以)\s*(\d{1,6}(?:\.\d{1,4})?)\s*(?:=|等于|是|呢|$)/.exec(
      text,
    ) ?? []
  if (!one || !other) return
  const [a, b] = [Number(one), Number(other)]
  // Whatever is not plus, minus or division is multiplied: “3 乘 7 等于多少” gives 21.
  const result = /\+|加/.test(operator)
    ? a + b
    : /-|减/.test(operator)
      ? a - b
      : /\/|÷|除/.test(operator)
        ? a / b
        : a * b
  // Division by zero is not finite and gives undefined. Rounding to three places makes 10 / 3
  // “3.333” and 0.1 + 0.2 “0.3”. As the result is a string, the sum “0” still passes the caller's
  // truth test.
  return Number.isFinite(result) ? String(Math.round(result * 1000) / 1000) : undefined
}
