import type { Fact, FactKind } from '../store/chats/facts.ts'
import { DAY_MS } from '../time.ts'
import { ownNameIn } from './ownNames.ts'

type Told = Omit<Fact, 'at'>

const cities =
  '北京|上海|广州|深圳|杭州|成都|重庆|武汉|西安|南京|苏州|天津|长沙|郑州|青岛|大连|厦门|福州|宁波|无锡|合肥|济南|昆明|贵阳|南宁|海口|三亚|沈阳|哈尔滨|长春|石家庄|太原|兰州|西宁|银川|乌鲁木齐|拉萨|呼和浩特|南昌|温州|珠海|佛山|东莞|泉州|烟台|洛阳|桂林|大理|丽江|香港|澳门|台北'
/** Not the fish tank, a bird's nest or fish lines around the eyes. */
const pets =
  '猫(?![腻眼粮薄])|狗(?!粮)|兔子|仓鼠|鹦鹉|乌龟|金鱼|鱼(?![缸竿塘丸汤香片尾])|鸟(?![窝巢])|龙猫|刺猬|蜥蜴'
/** "It's called Dumpling", but not "it barked all night". */
const petNamed = '叫(?![了得个着唤不声一])[\\p{Script=Han}A-Za-z]{1,6}'
const jobs =
  '医生|护士|老师|程序员|设计师|会计|律师|司机|厨师|编辑|作家|画家|学生|研究生|大学生|高中生|初中生|博士生|记者|警察|消防员|摄影师|翻译|销售|产品经理|工程师|运营|客服|公务员|快递员|外卖员|自由职业者?|全职妈妈|店长|演员|歌手|主播|军人|农民|工人|教练|咨询师|药剂师|牙医|兽医|建筑师|程序媛'
const fields =
  '幼儿园|小学|中学|初中|高中|大学|语文|数学|英语|美术|音乐|体育|舞蹈|钢琴|实习|在读|兼职|全职|自由|退休|资深|新人|主治|急诊|外科|内科|儿科|牙科|宠物|前端|后端|软件|硬件|测试|算法|机械|电气|土木|结构|平面|室内|服装|游戏|产品|新闻|出租车|网约车|货车|公交车?|婚礼|心理|健身|瑜伽|游泳|法务|小|大[一二三四]|[一二三四]年级'

/** What follows "like" or "dislike" without naming a taste: people, "this", "like it to death", "fell for". */
const noTaste = '[吃喝看听玩]?(?:[你他她我这那的了过上不就死]|什么|谁|自己|一个人$)'

const patterns: [kind: FactKind, pattern: RegExp][] = [
  [
    'birthday',
    /我(?:的)?生日(?:是|在)?\s*((?:\d{1,2}|[一二三四五六七八九十]{1,2})月(?:\d{1,2}|[一二三四五六七八九十]{1,3})[日号]?)/,
  ],
  ['pet', new RegExp(`(?:^|[，,\\s])(它(?:的名字)?${petNamed})`, 'u')],
  [
    'pet',
    new RegExp(
      `我(?:家|们家)?(?:里)?(?:还)?(?:养了|养着|养|有|的)?(?:[一两二三]?[只条个])?(?:[橘黑白花灰小大胖短长流浪土英美折耳金毛柯基]{0,3})((?:${pets})[，, ]*(?:它)?(?:名字)?${petNamed})`,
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
      `(?<![让给想要])我(?:现在)?(?:就是|是|当|做)(?:个|名|一个|一名|一位)?((?:${fields}){0,2}(?:${jobs}))(?=$|[\\s，,、~～了啦呀啊哦]|[很好][多几]年|\\d+年)`,
    ),
  ],
  // "I run a noodle shop", but not "I'm only joking"
  [
    'job',
    /^我是((?:开|做|卖|修|教|写|画|送|搞|跑|拍|养)(?!玩笑|.*[来去过到错对好着完梦玩我你他她])\p{Script=Han}{1,7}的)(?=$|[\s，。！~,.!])/u,
  ],
  // Not a trip, a road or a time there
  [
    'place',
    new RegExp(
      `(?:我(?:现在|目前|一个人|家)?(?:就)?(?:住在?|在|人在|来自|是)|[，,](?:现在)?(?:住在?|来自))(${cities})(?=人?(?:$|[\\s，,、~～了啦呀啊哦])|工作|上[班学]|读|念书|生活|长大|定居|租房)`,
    ),
  ],
  [
    'dislikes',
    new RegExp(
      `我(?:真的|最|特别|很|超|一直|从小|从来)*(?:不喜欢|不爱|讨厌|受不了)[吃喝看听玩]?(?!${noTaste})([^，。！？!?…~～\\s,.吗呢]{1,10})`,
    ),
  ],
  [
    'likes',
    new RegExp(
      `我(?:真的|也|最|特别|很|超级?|挺|比较|还是|就|一直|从小|都)*(?:喜欢|爱(?=[吃喝看听玩])|超爱)[吃喝看听玩]?(?!${noTaste})([^，。！？!?…~～\\s,.吗呢]{1,12})`,
    ),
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
    const name = ownNameIn(sentence)
    if (name && !told.some(({ kind }) => kind === 'name')) told.push({ kind: 'name', value: name, due: null })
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
