import type { Fact, FactKind } from '../store/chats/facts.ts'
import { DAY_MS } from '../time.ts'

type Told = Omit<Fact, 'at'>

const cities =
  '北京|上海|广州|深圳|杭州|成都|重庆|武汉|西安|南京|苏州|天津|长沙|郑州|青岛|大连|厦门|福州|宁波|无锡|合肥|济南|昆明|贵阳|南宁|海口|三亚|沈阳|哈尔滨|长春|石家庄|太原|兰州|西宁|银川|乌鲁木齐|拉萨|呼和浩特|南昌|温州|珠海|佛山|东莞|泉州|烟台|洛阳|桂林|大理|丽江|香港|澳门|台北'
const pets = '猫|狗|兔子|仓鼠|鹦鹉|乌龟|金鱼|鱼|鸟|龙猫|刺猬|蜥蜴'
const jobs =
  '医生|护士|老师|程序员|设计师|会计|律师|司机|厨师|编辑|作家|画家|学生|研究生|大学生|高中生|初中生|博士生|记者|警察|消防员|摄影师|翻译|销售|产品经理|工程师|运营|客服|公务员|快递员|外卖员|自由职业者?|全职妈妈|店长|演员|歌手|主播|军人|农民|工人|教练|咨询师|药剂师|牙医|兽医|建筑师|程序媛'

const patterns: [kind: FactKind, pattern: RegExp][] = [
  [
    'name',
    /我(?:的名字)?(?:是)?叫(?!做|外卖|了|你|他|她|它|车|什么|不|醒|人)([\p{Script=Han}]{1,4}|[A-Za-z]{2,12})(?=$|[\s，。！~,.!]|吧|呀|啦|哦)/u,
  ],
  ['name', /我姓\p{Script=Han}[，,]\s*(?:叫我)?((?:老|小)\p{Script=Han})/u],
  [
    'name',
    /我是((?:老(?![师板人大头外乡手])|小(?![孩学白丑偷])|阿(?!姨))\p{Script=Han})(?=$|[\s，。！~,.!])/u,
  ],
  [
    'name',
    /(?:^|[\s，。！~,.!])(?:你?(?:可以|就|以后)*)叫我(?!外|爷|奶|姥|爸|妈|叔|姨|舅|哥|姐|弟|妹|老师|起|去|来|吃|别)([\p{Script=Han}]{1,4}?|[A-Za-z]{2,12})(?:就好|就行|吧|呀|$|[\s，。！~,.!])/u,
  ],
  [
    'birthday',
    /我(?:的)?生日(?:是|在)?\s*((?:\d{1,2}|[一二三四五六七八九十]{1,2})月(?:\d{1,2}|[一二三四五六七八九十]{1,3})[日号]?)/,
  ],
  ['pet', /(?:^|[，,\s])(它(?:的名字)?叫[\p{Script=Han}A-Za-z]{1,6})/u],
  [
    'pet',
    new RegExp(
      `我(?:家|们家)?(?:里)?(?:还)?(?:养了|养着|养|有|的)?(?:[一两二三]?[只条个])?(?:[橘黑白花灰小大胖短长流浪土英美折耳金毛柯基]{0,3})((?:${pets})[，, ]*(?:它)?(?:名字)?(?:叫|是)[\\p{Script=Han}A-Za-z]{1,6})`,
      'u',
    ),
  ],
  [
    'pet',
    new RegExp(
      `我(?:家(?:里)?(?:有|养了)?|养了|养着|有)(?:[一两二三]?[只条个])?(?:[橘黑白花灰小大胖短长流浪土英美折耳金毛柯基]{0,3})(${pets})`,
    ),
  ],
  [
    'job',
    new RegExp(
      `(?<![让给想要])我(?:现在)?(?:是|是个|是一个|是一名|当|做)(?:个|一个|一名|一位)?([\\p{Script=Han}]{0,4}(?:${jobs}))`,
      'u',
    ),
  ],
  // "I run a noodle shop", but not "I'm only joking"
  [
    'job',
    /^我是((?:开|做|卖|修|教|写|画|送|搞|跑|拍|养)(?!玩笑|.*着玩)\p{Script=Han}{1,7}的)(?=$|[\s，。！~,.!])/u,
  ],
  [
    'place',
    new RegExp(
      `(?:我(?:现在|目前|一个人)?(?:就)?(?:住|住在|在|人在|来自|是)|[，,](?:现在)?(?:住在?|来自))(${cities})`,
    ),
  ],
  [
    'dislikes',
    /我(?:真的|最|特别|很|超|一直|从小|从来)*(?:不喜欢|不爱|讨厌|受不了)[吃喝看听玩]?(?!你|他|她|我|这样)([^，。！？!?…~～\s,.吗呢]{1,10})/,
  ],
  [
    'likes',
    /我(?:真的|也|最|特别|很|超级?|挺|比较|还是|就|一直|从小|都)*(?:喜欢|爱(?=[吃喝看听玩])|超爱)[吃喝看听玩]?(?!你|他|她|我|什么|谁|这样|的是|上)([^，。！？!?…~～\s,.吗呢]{1,12})/,
  ],
]

const weekdays = '日一二三四五六'

/** How many days from now a plan is meant for; undefined when the words name no day. */
function daysUntil(words: string, now: number): number | undefined {
  if (/今晚|今天|等会儿?|待会儿?|一会儿|晚上|下午|中午/.test(words)) return 0
  if (/明/.test(words)) return 1
  if (/大后天/.test(words)) return 3
  if (/后天/.test(words)) return 2
  const today = new Date(now).getDay()
  if (/周末/.test(words)) return (6 - today + 7) % 7
  const named = /(下)?(?:周|星期|礼拜)([一二三四五六日天末])/.exec(words)
  if (!named) return
  const wanted = weekdays.indexOf((named[2] ?? '').replace('天', '日'))
  const toMonday = (8 - today) % 7 || 7
  return named[1] ? toMonday + ((wanted + 6) % 7) : (wanted - today + 7) % 7
}

/** A day or a time of it, then what is meant to happen: something named, or something to go to or to do. */
const plan =
  /(今晚|今天(?:晚上|下午|中午)?|明天(?:早上|上午|中午|下午|晚上)?|明早|明晚|大?后天|这?周末|下?(?:周|星期|礼拜)[一二三四五六日天末]|等会儿?|待会儿?|晚上|下午)(?:我|我们)?(?:就|还|又|可能|打算|准备)*(?:要|得|想|约了|有个?|有一?场|和[^，。！？\s]{1,6}?(?=去)|(?=去|考|面试|答辩|汇报|开学|搬家|体检|手术|比赛|演出|相亲|上台))([^，。！？!?…~～\s,]{2,12})/

/** Events that the character shouldn't ask about afterwards. */
const everyday =
  /^(去)?(睡|吃|喝|上(课|学|班)|起|早|晚|累|困|点|些|空|事|课|时间|休息|洗|写|看|做|加班|忙|公园|遛弯|散步|买菜|回)|的|了|^(你|我|他|她|什么|怎么|干嘛|干什么|下雨|下雪)|[吗呢么]$/

/** Whole hours later the character may ask how it went. */
const lasts = 3 * 3600_000

function planIn(text: string, now: number): Told | undefined {
  const [, when = '', what = ''] = plan.exec(text) ?? []
  const days = when ? daysUntil(when, now) : undefined
  if (days === undefined || everyday.test(what)) return
  const value = what
    .replace(/[了啦呀吧]+$/, '')
    .replace(/^去(?=面试|考试|答辩|体检|复查|相亲|比赛|演出|出差|旅)/, '')
  if (value.length < 2) return
  const evening = new Date(now + days * DAY_MS).setHours(18, 0, 0, 0)
  return { kind: 'plan', value, due: days === 0 ? now + lasts : evening }
}

/** Patterns read no more of a sentence, so that a message costs linear time. */
const LONGEST_SENTENCE = 200

/** What a message tells about the user. Questions tell nothing. */
export function factsIn(text: string, now: number): Told[] {
  const told: Told[] = []
  for (const whole of text.split(/[。！!\n；;]|(?<=[？?])/)) {
    const sentence = whole.slice(0, LONGEST_SENTENCE)
    if (/[？?]$|吗$|^(如果|要是|假如)|什么|啥|哪|谁|几|多少/.test(whole.trim())) continue
    for (const [kind, pattern] of patterns) {
      const value = pattern
        .exec(sentence)?.[1]
        ?.replace(/[了啦呀吧哦的]+$/, '')
        .replace(/^它(的名字)?/, '小家伙')
      if (value && !told.some((fact) => fact.kind === kind)) told.push({ kind, value, due: null })
    }
    const planned = planIn(sentence, now)
    if (planned) told.push(planned)
  }
  return told
}
