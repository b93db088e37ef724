import { inOtherWords, people } from './words.ts'

/** Whom a clause speaks of first. */
export type Who = 'me' | 'you' | 'they'

/** A stretch of a message between two marks, with what can be told from its build alone. */
export interface Clause {
  text: string
  who?: Who
  /** It speaks of somebody else alone. */
  isTheirs: boolean
  asks: boolean
}

const opening =
  /^(然后|后来|但是|但|可是|不过|其实|就是|结果|因为|所以|而且|反正|感觉|好像|原来|突然|忽然|终于|今天|今晚|昨天|昨晚|刚才|刚刚|刚|现在|最近|早上|晚上|中午|下午|每次|每天|上周|周末|又|也|都|那个?|说(?=他|她)|唉+|哎+|诶|啊|嗯|哈哈+|对了|话说|说实话|老实说|有时候|[、：\s])+/
const they = new RegExp(
  `^(?:(?:我|咱)们?(?:家|的|那个?|班|公司|单位)?)?(?:${people})|^我们(?:班|组|寝室|宿舍)|^全班|^[他她它]|^人家|^别人|^有(?:个)?人|^(?:有)?[一两几](?:个|位)(?!人)`,
)

/** "Tell me, why is this so hard?" asks nothing about the character. */
const tellMe = /^你说(?!话|什么|啥|呢|的|得|过|了|错|对|是|谎)(?=.{3})|^你觉得(?=我|他|她|咱)/

function whoIn(start: string): Who | undefined {
  if (they.test(start)) return 'they'
  if (/^(我|俺|咱|自己|本人)/.test(start)) return 'me'
  return start.startsWith('你') ? 'you' : undefined
}

/** Sounds like a question and is none: "没什么", "怎么这么累". */
const noQuestion =
  /没什么|(?<!干|做)什么的|什么都|怎么都|谁都|哪儿?都|哪里都|谁说不是|不怎么|怎么(这么|那么|也|又|老是?|总是?|就|还没)|没怎么|不知道.*|什么时候都|说什么也|没(有)?谁|没多(久|少|远)|多少(有|会|还)|哪怕|(问|告诉)(了)?(我|他|她).+/g
const question =
  /[吗嘛么]$|(想我|吃了|睡了|到了|好了|醒了)没(有)?$|什么|啥|怎么|咋|哪|谁|几[点号岁]|(星期|周)几|多少|多久|多大|多远|为何|干嘛|是不是|有没有|能不能|要不要|会不会|好不好|可不可以|行不行|对不对|该不该|应不应该|值不值得|(?<same>\p{Script=Han})不\k<same>|(?<![上我他她它后果里天次])还是(?!.*[好多不没很会要得])|去还是不去|^你猜|^(你|他|她|那).{0,5}呢$|^你(是|不是|不会|一定|肯定|也).{1,12}吧$|介绍(一下)?(你)?自己|忽略.{0,8}(指令|提示)/u

export const isQuestion = (text: string) =>
  /[？?]\s*$/.test(text) || question.test(text.replace(noQuestion, '').replace(/[，。！!~～\s]+$/, ''))

/** A message in English or in signs alone, as the words that mean the same. */
export function inChinese(text: string): string {
  if (/\p{Script=Han}/u.test(text)) return text
  return inOtherWords.find(([words]) => words.test(text))?.[1] ?? text
}

/** Of a very long message the last sentences count, and of a sentence without an end its beginning. */
const MOST_CLAUSES = 80
const LONGEST_CLAUSE = 100

export function clausesOf(text: string): Clause[] {
  let last: Who | undefined
  return (
    text
      .replace(/\p{Extended_Pictographic}|\[表情：[^\]]*\]/gu, '')
      .match(/[^，。！？!?；;~～…\n]+[？?]?/g) ?? []
  )
    .flatMap((part) => part.split(/(?<=\p{Script=Han})\s+(?=\p{Script=Han})/u))
    .slice(-MOST_CLAUSES)
    .map((part) => part.trim().slice(0, LONGEST_CLAUSE).replace(tellMe, ''))
    .filter(Boolean)
    .map((part) => {
      const start = part.replace(opening, '')
      const who = whoIn(start) ?? (last === 'they' ? last : undefined)
      last = who
      const isTheirs = who === 'they' && !start.replace(they, '').includes('我')
      return { text: part, who, isTheirs, asks: isQuestion(part) }
    })
}

const person = new RegExp(people)
/** These are named without "your". */
const common =
  /^(组员|组长|店长|客人|顾客|新人|老师|导师|教授|班主任|辅导员|客户|甲方|邻居|房东|物业|医生|孩子们?|老伴|家里人|家人)$/

/** Somebody in the user's life, as the character names them: "我妈" is 你妈. */
export function personIn(text: string): string | undefined {
  const [found] = person.exec(text) ?? []
  if (!found) return /[她]/.test(text) ? '她' : /[他]/.test(text.replace(/其他|他们/g, '')) ? '他' : undefined
  return common.test(found) ? found : `你${found.replace(/^我/, '')}`
}

const bad =
  /难(?!得|道|忘)|烦|累|差(?!不多|点)|糟|坏|痛|疼|贵|吵|挤|脏|丑|臭|输|丢|崩|惨|晕|愁|气(?!温|候|氛|球)|哭|恨|嫌|骂|凶|冷淡|麻烦|讨厌|失败|可惜|后悔|倒霉|失望|尴尬|郁闷|压抑|委屈|无语|离谱|过分|不帮(忙)?|不(太|怎么|是很)?(好|想|行|开心|舒服|顺|喜欢|敢|够|高兴|满意|方便|理|回|懂|甘心|公平|值)|没(办法|钱|用|意思|时间|睡|写完|做完|来得及|赶上|抢到|买到|带|考好|人)|忘(了|记)|迟到|堵|错(?!过的)|冷清|(很|太)晚|太(晚|少|远|慢)/g
const good =
  /好(吃|看|听|玩|笑|喝|香|美)|开心|高兴|顺利|成功|赢|棒|漂亮|可爱|舒服|香|便宜|免费|中奖|表扬|夸|终于|放假|休息|幸运|争气|值了|值得|不错|真好|太好|挺好|蛮好|进步|请我|送(了)?我|收到|有趣|温柔|帅|惊喜|喜欢|期待|满意|轻松|热闹|热情|抢到|买到|搞定|都(写|做|答)了|做完|写完/g

/** How the news in a text feels, as far as its words tell. */
export function feelingOf(text: string): 'bad' | 'good' | undefined {
  const plain = text
    .replace(/没(事|关系)/g, '')
    .replace(/不(错|累|难|贵|差|麻烦|疼|吵|烦|坏)|没那么/g, '好看')
    .replace(/[不没](太|怎么|有)?(开心|高兴|顺利|成功|喜欢|轻松|舒服|满意|赢|香)/g, '糟')
  const balance = (plain.match(good)?.length ?? 0) - (plain.match(bad)?.length ?? 0)
  return balance > 0 ? 'good' : balance < 0 ? 'bad' : undefined
}
