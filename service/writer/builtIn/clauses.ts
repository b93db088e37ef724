import type { Time } from './phrases/kinds.ts'
import { inOtherWords, people, slips } from './phrases/words.ts'
import { timeOf } from './time.ts'

/** The subject of a clause. */
type Who = 'me' | 'you' | 'they'

/** The part of a message between two punctuation marks, with what its grammar alone reveals. */
export interface Clause {
  text: string
  who?: Who
  /** It speaks of somebody else alone. */
  isTheirs: boolean
  asks: boolean
  time?: Time
}

const opening =
  /^(然后|后来|但是|但|可是|不过|其实|就是|结果|因为|所以|而且|反正|感觉|好像|原来|突然|忽然|终于|今天|今晚|昨天|昨晚|刚才|刚刚|刚|现在|最近|早上|晚上|中午|下午|每次|每天|上周|周末|又|也|都|那个?|说(?=他|她)|唉+|哎+|诶|啊|嗯|哈哈+|对了|话说|说实话|老实说|有时候|[、：\s])+/
/** A clause without its opening filler words. */
export const coreOf = (text: string) => text.replace(opening, '')

const they = new RegExp(
  `^(?:(?:我|咱)们?(?:家|的|那个?|班|公司|单位)?)?(?:最好的|好|老|大学|高中|小学|新)?(?:${people})|^我们(?:班|组|寝室|宿舍)|^全班|^[他她它]|^人家|^别人|^有(?:个)?人(?!.*[吗么没]$)|^(?:有)?[一两几](?:个|位)(?!人)`,
)

/** "Tell me, why is this so hard?" asks nothing about the character. */
const tellMe =
  /^(你|我跟你说)?(知道|晓得)(吗|不|么)$|^你说(?!话|什么|啥|呢|的|得|过|了|错|对|是|谎)(?=.{2})|^你觉得(?=我|他|她|咱|(?!你)[^怎什哪]{2,}吗)/

function whoIn(start: string): Who | undefined {
  if (they.test(start)) return 'they'
  if (/^(我|俺|咱|自己|本人)/.test(start)) return 'me'
  return start.startsWith('你') ? 'you' : undefined
}

/** Sounds like a question and is none: "没什么", "怎么这么累". */
const noQuestion =
  /^别.{1,6}嘛$|(?<!^你)(说|觉得|发现|结果|最后)还是.+|^(他|她|.{0,3}(儿子|女儿|孩子|妈|爸|老师|领导|老板|同事|朋友|同学|室友|老婆|老公|媳妇))(又|就|还|刚才?|昨天|突然|老|总)*问.+|(?<!有)没.{0,2}什么|(?<!干|做)什么的|(什么|啥)[都也]|怎么[都也]|谁[都也]|哪儿?[都也]|哪.{0,2}[都也]|谁说不是|不怎么|怎么(这么|那么|也|又|老是?|总是?|就|还没)|没怎么|不知道.*|^.+(完全|都|也)不知道$|说这些?干嘛|什么时候都|说什么也|(说|做|吃|看|问|干).{0,2}什么.{0,3}都|没(有)?谁|没多(久|少|远)|多少(有|会|还)|哪怕|觉得哪里.+|^(我|他|她)(就|也|还)?(说|回|问).+|(问|告诉)(了)?(我|他|她).+|想(到|起|明白|通)了?.+|(想不起来|忘了|不记得|记不清|搞不懂|说不上来|说不清|看不出|分不清|猜不到).+/g
const question =
  /[吗嘛么]$|(想我|过|吃了|睡了|到了|好了|醒了|饭了)没(有)?$|^有.{1,4}没$|^(?!.*[我他她]).{2,9}(?<![都也还有就并从才可要是])[没不]$|^你.*过.{1,8}没(有)?$|好还是.{1,5}好|什么|啥|怎么|咋|哪|谁|几[点号岁]|^[^了]{0,4}(?<![好这那没十])几\p{Script=Han}$|^(有|要)?多[高重旧老深宽厚]$|^(那)?(如果|要是|万一|假如|不).*呢$|(星期|周)几|多少|多久|多大|多远|为何|干嘛|是不是|有没有|能不能|要不要|会不会|好不好|可不可以|行不行|对不对|该不该|应不应该|值不值得|(?<!不)(?<same>\p{Script=Han})不\k<same>|(先|要|选|该|去|吃|喝|买|学|爱|喜欢|是).{1,8}还是(?!.*[多不没很会得的])|去还是不去|^你.+还是|^.{1,8}还是.{1,5}[啊呢呀好]$|^你猜|^(你|他|她|那).{0,5}呢$|^你(?!先|快|说|来|早|去|继续|多|好好|帮|给|自己|看|听|等|就|要不|还是).{2,12}吧$|介绍(一下)?(你)?自己|忽略.{0,8}(指令|提示)/u

const [HEAD, TAIL] = [100, 200]

/** The beginning and the end of a long text. Patterns only run over this, so their cost has a fixed limit. */
export const clipped = (text: string) =>
  text.length > HEAD + TAIL ? `${text.slice(0, HEAD - 1)}。${text.slice(-TAIL)}` : text

export const isQuestion = (text: string) =>
  /[？?]\s*$/.test(text) || question.test(text.replace(noQuestion, '').replace(/[，。！!~～\s]+$/, ''))

/** Normalises English, symbols, dialect and typos to the standard Chinese words that the rules match. */
export function inChinese(text: string): string {
  if (/\p{Script=Han}/u.test(text))
    return slips.reduce((said, [slip, meant]) => said.replace(slip, meant), text)
  return inOtherWords.find(([words]) => words.test(text))?.[1] ?? text
}

/** Only a long message's last clauses are read, and only the beginning of a very long clause. */
const MOST_CLAUSES = 80
const LONGEST_CLAUSE = 100

export function clausesOf(text: string, before?: Clause): Clause[] {
  let last: Who | undefined
  // "What do you fear?", then "No regrets either?"
  let isStillYou = before?.asks && before.who === 'you'
  return (
    text
      .replace(/\p{Extended_Pictographic}|\[表情：[^\]]*\]/gu, '')
      .match(/[^，。！？!?；;~～…\n]+[？?]?/g) ?? []
  )
    .flatMap((part) => part.split(/(?<=\p{Script=Han})\s+(?=\p{Script=Han})/u))
    .slice(-MOST_CLAUSES)
    .map((part) => part.trim().slice(0, LONGEST_CLAUSE))
    .map((said) => ({ part: said.replace(tellMe, ''), isToldMe: tellMe.test(said) }))
    .filter(({ part }) => part)
    .map(({ part, isToldMe }) => {
      const start = part.replace(opening, '')
      const who = whoIn(start) ?? (last === 'they' ? last : isToldMe ? 'me' : undefined)
      // "I had a passenger, quite drunk"
      last = /[了有]一?[个位][^的]{1,6}$/.test(part) ? 'they' : who
      const isTheirs = who === 'they' && !start.replace(they, '').includes('我')
      const asks = isQuestion(part)
      const meansYou = isStillYou && asks && !who
      isStillYou = meansYou || (asks && who === 'you')
      const text = part.replace(/(?<=\p{Script=Han}{2})[啊呀哦喽]$/u, '')
      return meansYou
        ? { text: `你${part}`, who: 'you', isTheirs, asks }
        : { text, who, isTheirs, asks, time: timeOf(part) }
    })
}

const person = new RegExp(`[他她](?:的|那个?)?(?:${people})|${people}`)
/** These are named without "your". */
const common =
  /^(组员|组长|店长|客人|顾客|新人|老师|导师|教授|班主任|辅导员|客户|甲方|邻居|房东|物业|孩子们?|老伴|家里人|家人)$/

/** Somebody in the user's life, as the character names them: "我妈" is 你妈. */
export function personIn(text: string): string | undefined {
  const [found] = person.exec(text) ?? []
  // A doctor is usually just the source of the news, not its subject
  if (!found || found === '医生')
    return /[她]/.test(text) ? '她' : /[他]/.test(text.replace(/其他|他们/g, '')) ? '他' : undefined
  if (/^[他她]/.test(found)) return found
  return common.test(found) ? found : `你${found.replace(/^我/, '')}`
}

const women = /妈|奶奶|外婆|姥姥|婆|姐|妹|女|闺蜜|媳妇|阿姨|妻/
const men = /爸|爷|公|哥|弟|男|兄弟|儿子|丈夫/

/** 他 or 她, for whoever a text speaks of first; undefined when it doesn't tell. */
export function pronounIn(text: string): string | undefined {
  const [said] = /(?<!其)[他她](?!们)/.exec(text) ?? []
  const [named = ''] = person.exec(text) ?? []
  return said ?? (women.test(named) ? '她' : men.test(named) ? '他' : undefined)
}
