/** What a world offers a life. {friend}, {work}, {home} and {city} in the texts are filled in when they are used. */
interface World {
  /**
   * The unit for every rent and salary of this world. Amounts are only comparable within one
   * world: a salary is 8200 in one and 18 in another.
   */
  currency: string
  homes: {
    city: string
    district: string
    name: string
    housing: string
    /**
     * Plain prose without placeholders in the worlds below. letterFor quotes a life's
     * environment.description as it stands, so a {friend} left in there would reach the reader
     * unfilled.
     */
    description: string
    /**
     * In each world the highest rent is below the lowest salary, 3100 against 6900 in modern and 5
     * against 18 in xianxia, so any home can be paired with any job. Homes marked 自住 have a rent
     * too.
     */
    rent: number
  }[]
  /**
   * WorldWording can replace the three names but has no salary, so rewording a job leaves the pay
   * alone.
   */
  jobs: { company: string; position: string; industry: string; salary: number }[]
  /**
   * One text for the whole world, whichever home is picked, so it has to suit all of them.
   */
  neighbors: string
  /** What a working day and a free day look like. */
  weekday: [time: string, activity: string][]
  /**
   * Both lists are written in time order with two-digit hours. byTime in wordings.ts compares such
   * times as text, where '9:00' would land behind '10:00'.
   */
  weekend: [time: string, activity: string][]
  moments: string[]
}

/**
 * Doubles as the fallback: worldOf returns it for an unknown setting, and settingIn names it when
 * no keyword matches.
 */
const modern: World = {
  currency: '元',
  homes: [
    {
      city: '南城',
      district: '梧桐里',
      name: '四楼带阳台的小屋',
      housing: '租住',
      description: '老楼没有电梯，阳台正对一棵很高的梧桐，下午四点的光最好看。',
      rent: 2600,
    },
    {
      city: '海州',
      district: '灯塔路',
      name: '海边公寓',
      housing: '租住',
      description: '窗户一开就有海风，晾的衣服总带一点咸味。',
      rent: 3100,
    },
    {
      city: '云安',
      district: '书院街',
      name: '书店楼上的阁楼',
      housing: '租住',
      description: '楼下是旧书店，夜里能听见老板收摊时哼歌。',
      rent: 2200,
    },
  ],
  jobs: [
    { company: '慢递工作室', position: '插画师', industry: '设计', salary: 8200 },
    { company: '云边咖啡', position: '店长', industry: '餐饮', salary: 7400 },
    { company: '南城广播', position: '夜间节目编辑', industry: '媒体', salary: 8600 },
    { company: '绿洲植物园', position: '养护员', industry: '园艺', salary: 6900 },
  ],
  neighbors: '楼下的陈奶奶会送自己腌的萝卜，对门养了一只叫饺子的橘猫。',
  weekday: [
    ['07:40', '赖床五分钟，起来烧水'],
    ['09:00', '到{work}，先把昨天没做完的收尾'],
    ['12:20', '和{friend}在楼下吃饭'],
    ['15:30', '犯困，泡一杯很浓的茶'],
    ['18:40', '绕远路走回家，看看沿街的灯'],
    ['21:30', '洗完澡窝在沙发里看书'],
    ['23:40', '关灯，想一会儿今天的事'],
  ],
  weekend: [
    ['09:30', '睡到自然醒，给窗台的植物浇水'],
    ['11:00', '去菜市场，挑最新鲜的那把青菜'],
    ['14:30', '和{friend}去看一个小展'],
    ['17:30', '在家慢慢做一顿饭'],
    ['20:30', '看一部老电影'],
    ['23:50', '舍不得睡，又翻了几页书'],
  ],
  moments: [
    '等红灯时看见一只狗自己叼着牵引绳。',
    '便利店的关东煮只剩最后一串萝卜，买到了。',
    '地铁上有人靠着车门睡着了，手里还捏着一束花。',
    '云很低，像是伸手能拧出水来。',
    '耳机里随机到一首很久没听的歌。',
  ],
}

const fantasy: World = {
  currency: '银币',
  homes: [
    {
      city: '雾港',
      district: '抄写员巷',
      name: '钟楼旁的小石屋',
      housing: '借住',
      description: '每到整点，书架上的瓶子会跟着钟声轻轻发亮。',
      rent: 60,
    },
    {
      city: '林缘镇',
      district: '旧磨坊',
      name: '会长叶子的木屋',
      housing: '自住',
      description: '屋梁还活着，春天要记得修剪客厅。',
      rent: 35,
    },
  ],
  jobs: [
    { company: '星盘行会', position: '见习制图师', industry: '航图', salary: 240 },
    { company: '银叶药铺', position: '配药人', industry: '药剂', salary: 210 },
    { company: '雾港图书塔', position: '咒文抄写员', industry: '学术', salary: 220 },
  ],
  neighbors: '隔壁的矮人铁匠打铁很准时，对面住着一位总丢帽子的老法师。',
  weekday: [
    ['07:00', '被窗外信鸦的叫声吵醒'],
    ['09:00', '到{work}，擦亮昨天用过的器具'],
    ['12:00', '和{friend}分一块还热着的蜂蜜面包'],
    ['16:00', '在走廊里迷了一次路，这栋楼今天又换了楼梯'],
    ['19:00', '沿着河边的萤灯走回家'],
    ['22:00', '在烛光下写几行笔记'],
  ],
  weekend: [
    ['09:00', '去集市看新到的远方货物'],
    ['13:00', '和{friend}去城外采会唱歌的草'],
    ['18:00', '炖一锅蘑菇汤，颜色有点可疑'],
    ['21:30', '躺在屋顶认星星'],
  ],
  moments: [
    '一只纸折的鸟落在肩上，展开后只写着“早安”。',
    '集市的占卜师说今天宜喝汤。',
    '河里的月亮比天上的早升了一刻钟。',
  ],
}

/**
 * Amounts are smallest here, so shares of income become tiny: the turning that costs 0.06 of a
 * month takes 1.08 from a salary of 18 before money() handles it, against 492 from 8200.
 */
const xianxia: World = {
  currency: '灵石',
  homes: [
    {
      city: '青崖山',
      district: '听泉峰',
      name: '半山竹舍',
      housing: '门中居所',
      description: '云从窗前过，晾着的茶会自己沾上雾气。',
      rent: 3,
    },
    {
      city: '归云城',
      district: '南市',
      name: '药圃旁的小院',
      housing: '租住',
      description: '院里三分灵田，一株脾气不好的月见草。',
      rent: 5,
    },
  ],
  jobs: [
    { company: '听泉峰', position: '内门弟子', industry: '修行', salary: 18 },
    { company: '归云丹阁', position: '炼丹学徒', industry: '丹药', salary: 22 },
  ],
  neighbors: '隔壁师兄夜里练剑总削掉我的竹子，山下的灵鹤只认会给它鱼的人。',
  weekday: [
    ['05:30', '迎着晨雾吐纳一个时辰'],
    ['09:00', '去{work}做今日的功课'],
    ['12:30', '和{friend}在石阶上吃冷掉的包子'],
    ['15:00', '照看丹炉，不敢走神'],
    ['19:30', '沿山路慢慢走回去'],
    ['22:00', '静坐，听见远处的泉声'],
  ],
  weekend: [
    ['07:00', '下山买新茶和纸'],
    ['13:00', '和{friend}在溪边比试，输的人请喝茶'],
    ['18:30', '给月见草讲道理，让它开花'],
    ['21:00', '御剑低低飞了一圈，风有点冷'],
  ],
  moments: ['师父说我今日的剑意像没睡醒。', '灵鹤偷走了我的发带。', '山门外的老松又多了一圈年轮，我数过。'],
}

const wuxia: World = {
  currency: '文',
  homes: [
    {
      city: '临江',
      district: '渡口街',
      name: '客栈后院的厢房',
      housing: '长租',
      description: '推窗是江，夜里常有船灯慢慢晃过去。',
      rent: 900,
    },
    {
      city: '洛川',
      district: '柳巷',
      name: '镖局旁的小院',
      housing: '自住',
      description: '院里一口井，井边的青砖被磨得很亮。',
      rent: 600,
    },
  ],
  jobs: [
    { company: '长风镖局', position: '镖师', industry: '护镖', salary: 3600 },
    { company: '回春堂', position: '坐堂郎中', industry: '医药', salary: 3200 },
  ],
  neighbors: '对街卖馄饨的老人据说年轻时一剑封过江，问他他只笑。',
  weekday: [
    ['06:00', '在院里练一趟剑'],
    ['09:00', '去{work}点卯'],
    ['12:30', '和{friend}吃一碗阳春面'],
    ['16:00', '替人送一封信，顺路看江'],
    ['19:30', '擦剑，煮茶'],
    ['22:30', '听着更鼓睡下'],
  ],
  weekend: [
    ['08:30', '去市集，给剑换一条新穗'],
    ['13:30', '和{friend}去听人说书，说的却是我们自己的事'],
    ['19:00', '温一壶酒，只喝两杯'],
    ['22:00', '坐在屋脊上看船灯'],
  ],
  moments: [
    '有个孩子非要拜我为师，我教他先把鞋带系好。',
    '江上起雾，对岸的笛声断断续续。',
    '馄饨摊多给了我两个馄饨。',
  ],
}

/**
 * The keys are the very strings that settingIn returns. A key renamed on one side only would make
 * worldOf fall back to modern without an error.
 */
const worlds: Record<string, World> = { modern, fantasy, xianxia, wuxia }

/**
 * hasOwn keeps out names that every object inherits: a plain lookup of 'constructor' would find a
 * function instead of a world.
 */
export const worldOf = (setting: string): World =>
  Object.hasOwn(worlds, setting) ? (worlds[setting] as World) : modern

/** The world a profile speaks of. */
export function settingIn(words: string): string {
  // The tests run from top to bottom and the first match wins, so a profile with both 修仙 and 江湖
  // becomes xianxia, not wuxia. A keyword counts anywhere in the text, even in a passing mention.
  // The i flag matters only for the Latin names.
  if (/修仙|修真|仙侠|宗门|灵根|渡劫|xianxia/i.test(words)) return 'xianxia'
  if (/武侠|江湖|镖局|剑客|侠客|wuxia/i.test(words)) return 'wuxia'
  if (/奇幻|魔法|精灵|巫师|魔王|异世界|fantasy/i.test(words)) return 'fantasy'
  // Also the answer for an empty profile.
  return 'modern'
}

/**
 * One list for all worlds. withWorld lays a wording's friends over those of a life by position and
 * cuts the rest: three worded friends leave at most three, while a sixth would not be added to a
 * life that has five.
 */
export const friends: [name: string, emoji: string, relationship: string][] = [
  ['阿禾', '🌾', '老朋友'],
  ['小满', '🍡', '饭搭子'],
  ['周舟', '⛵️', '旧同学'],
  ['林深', '🌲', '邻居'],
  ['七月', '🌙', '笔友'],
]

/** Effects run from -1 to 1 on mood and health; money is a share of a month's income. */
export interface Happening {
  title: string
  /**
   * May hold placeholders, and so may the title. diaryOf joins these texts as they are, so they
   * have to be filled before they get there.
   */
  text: string
  /**
   * Small steps, from -0.09 to 0.1 in the list below, beside the level of 0.32 under which
   * letterFor writes a sad letter.
   */
  mood: number
  health?: number
  /**
   * A share instead of an amount lets one entry serve worlds with very different prices: 0.08 is
   * 656 on an income of 8200 and 19.2 on 240, before any rounding. Negative values are costs.
   */
  money?: number
  side: 'work' | 'social' | 'home'
}

/**
 * The entries lean slightly upwards: the ten good ones add up to 0.54 and the six bad ones to
 * -0.34, which is 0.0125 on average over all sixteen. Adding or removing entries shifts this
 * balance, and with it the mood of a long life if they are drawn evenly.
 */
export const happenings: Happening[] = [
  {
    title: '被夸了一句',
    text: '交上去的东西没有被改一个字，还被夸了一句，我装作很平静。',
    mood: 0.09,
    side: 'work',
  },
  {
    title: '返工',
    text: '做了三天的东西要重来。我把旧的那版也留着，它没有做错什么。',
    mood: -0.08,
    side: 'work',
  },
  {
    title: '一笔意外的进账',
    text: '帮人临时救场，得了一份额外的酬劳，打算先存一半。',
    mood: 0.07,
    money: 0.08,
    side: 'work',
  },
  {
    title: '忘带钥匙',
    text: '在门口坐了半个钟头等人送钥匙，顺便把楼道里的光看完了。',
    mood: -0.03,
    side: 'home',
  },
  {
    title: '学会一道新菜',
    text: '照着别人说的做了一道新菜，盐放多了，但很下饭。',
    mood: 0.06,
    health: 0.02,
    side: 'home',
  },
  {
    title: '{friend}来了',
    text: '{friend}没打招呼就来了，带着水果。我们聊到很晚，话题绕了一圈又回到小时候。',
    mood: 0.1,
    side: 'social',
  },
  {
    title: '和{friend}拌嘴',
    text: '和{friend}为一件很小的事拌了嘴，回家路上就后悔了，还没想好怎么开口。',
    mood: -0.09,
    side: 'social',
  },
  { title: '有点着凉', text: '嗓子疼，喝了很多热水，早早躺下。', mood: -0.05, health: -0.1, side: 'home' },
  {
    title: '走了很远的路',
    text: '什么也没想，一直走到不认识的地方，再慢慢走回来。',
    mood: 0.05,
    health: 0.05,
    side: 'home',
  },
  {
    title: '东西坏了',
    text: '用了很久的东西突然坏了，修一修花了点钱，还是舍不得换。',
    mood: -0.04,
    money: -0.05,
    side: 'home',
  },
  { title: '收到一封旧信', text: '整理抽屉翻到一封很久以前的信，字迹比现在认真。', mood: 0.04, side: 'home' },
  {
    title: '帮了一个陌生人',
    text: '帮一个陌生人搬了箱子，他一直说谢谢，我有点不好意思。',
    mood: 0.06,
    side: 'social',
  },
  {
    title: '下雨没带伞',
    text: '雨来得突然，在屋檐下站了二十分钟，旁边的人分了我半把伞。',
    mood: 0.02,
    health: -0.02,
    side: 'social',
  },
  { title: '一整天很安静', text: '没有什么事，把窗户擦了，光一下子多了很多。', mood: 0.04, side: 'home' },
  {
    title: '睡得不好',
    text: '半夜醒了两次，听见远处有车开过去，天快亮才又睡着。',
    mood: -0.05,
    health: -0.05,
    side: 'home',
  },
  {
    title: '被交给一件难事',
    text: '{work}把一件没人愿意接的事交给了我。紧张，可是也想试试。',
    mood: 0.01,
    side: 'work',
  },
]

interface Dream {
  /**
   * A label, not a number as in Happening; dreamOf copies it into mood_tag.
   */
  mood: string
  /**
   * Also serves as the identity of a dream: dreamOf compares it with the contents of recent
   * dreams, so two entries with the same text would count as one.
   */
  text: string
}

/**
 * dreamOf passes the last four dreams to pickFresh as recent. With six entries at least two are
 * always outside that window; with four or fewer there might be none.
 */
export const dreams: Dream[] = [
  { mood: 'happy', text: '梦见整座城市都浮在水上，大家划着船去买早餐，谁也不着急。' },
  { mood: 'romantic', text: '梦见和你坐在一列没有终点的火车上，你把靠窗的位置让给了我。' },
  { mood: 'anxious', text: '梦见要交的东西写满了白纸，可是一个字也看不清。' },
  { mood: 'sad', text: '梦见回到小时候的房间，灯还亮着，却没有人在。' },
  { mood: 'neutral', text: '梦见自己在数楼梯，数到一百零七就忘了，又从头开始。' },
  { mood: 'happy', text: '梦见一只会说话的猫，它说话很慢，只讲天气。' },
]

/** A dream that goes on, one episode a time. */
export const serialDream = {
  name: '长桥',
  episodes: [
    '梦见一座很长的桥，雾里看不见对岸。我走了一会儿，听见有人在前面哼歌。',
    '又是那座桥。这次雾薄了些，桥栏上刻着字，是我的笔迹。',
    '还是那座桥。哼歌的人停下来等我，转身的时候我醒了。',
    '终于走到了桥的那头。原来那个人是你，你说：怎么才来。',
  ],
}

/**
 * A running event stores its index in the turnings list as theme, and decide looks its choices up
 * by that index. Reordering the list would therefore attach a running event to the choices of
 * another one.
 */
interface Turning {
  title: string
  description: string
  /**
   * The label is what decide searches for, and it takes the first match, so labels must differ
   * within one turning. Mood is added to the level as it is, while money is a share of monthly
   * income: 0.2 on 8200 adds 1640, and leaving it out keeps the wallet unchanged.
   */
  choices: { label: string; outcome: string; mood: number; money?: number }[]
}

/** Decisions that a character would rather not make alone. */
export const turnings: Turning[] = [
  {
    title: '一个去远方的机会',
    description: '{work}有一个去外地三个月的名额，名字填了一半，想听听你的意见。',
    choices: [
      {
        label: '去吧，我等你回来',
        outcome: '名字填完整了。临走前的晚上，行李箱里多了一张写着你名字的便签。',
        mood: 0.1,
        money: 0.2,
      },
      { label: '留下来也很好', outcome: '把名额让给了别人，傍晚在江边走了很久，心里反而轻了。', mood: 0.05 },
    ],
  },
  {
    title: '捡到一只小猫',
    description: '雨里捡到一只很小的猫，一直往袖子里钻。家里从没养过动物。',
    choices: [
      {
        label: '养下来吧',
        outcome: '小猫有了名字，叫“雨停”。家里从此有了很轻的脚步声。',
        mood: 0.14,
        money: -0.06,
      },
      { label: '给它找一个好人家', outcome: '{friend}把小猫抱走了，约好每个周末都可以去看它。', mood: 0.04 },
    ],
  },
  {
    title: '想把攒的钱用掉',
    description: '攒了很久的一笔钱，想拿去学一直想学的东西，又怕以后后悔。',
    choices: [
      {
        label: '学，现在就报名',
        outcome: '报了名，第一节课就坐在最前面，笔记写得密密麻麻。',
        mood: 0.12,
        money: -0.3,
      },
      {
        label: '再攒一攒',
        outcome: '钱留下了，先借了几本书自己看，发现比想象中难，也比想象中有意思。',
        mood: 0.03,
      },
    ],
  },
  {
    title: '和老朋友和好',
    description: '很久不联系的人忽然寄来一张卡片，只写了“最近好吗”。',
    choices: [
      { label: '回信吧', outcome: '信写了三遍才寄出去。一周后收到回信，信封里夹着一片叶子。', mood: 0.1 },
      { label: '就让它停在那里', outcome: '卡片收进了抽屉。有些人放在心里，就是最好的位置。', mood: -0.01 },
    ],
  },
]

/**
 * Steps are listed in the order they are to be reached. One of them holds {friend}, so steps need
 * filling just like the other texts.
 */
export const goals = [
  {
    description: '攒够一次说走就走的旅行',
    steps: ['列一张想去的地方', '存下第一笔钱', '买好一双走得远的鞋', '订下日子'],
  },
  { description: '完成一本自己的小册子', steps: ['写下第一页', '写到一半', '请{friend}看一遍', '装订成册'] },
  { description: '学会一首完整的曲子', steps: ['认识指法', '弹完前半段', '不看谱弹一遍', '弹给你听'] },
]
