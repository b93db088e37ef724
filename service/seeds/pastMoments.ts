/*
 * Holds the past of the moments feed as plain data: posts, cover pictures, affinities and visits.
 * Nothing here touches a store; code that imports these values has to turn them into records.
 * Characters are named by slug throughout, and `ME` stands for the user, so a changed slug has to
 * be changed in the constants and also inside the thread texts, where it is written out. Posts
 * give their time as days back plus a clock time, while visits count plain minutes back, so 1130
 * is 18 hours and 50 minutes ago.
 */
import type { PictureName } from '../writer/bundledMedia.ts'

export interface PastPost {
  /** Days back, and the time of that day. */
  at: [days: number, time: string]
  /** A character's slug, or "我" for the user; so are likers and commenters. */
  by: string
  text: string
  /**
   * Left out for a post of words alone. The names are checked against `PictureName`, so a picture
   * that isn't bundled fails to compile.
   */
  pictures?: PictureName[]
  likes?: string[]
  /** Each thread is a comment followed by the answers to it, written as "name：words". */
  threads?: string[][]
  /**
   * Set on one post of the user's and on two posts in all, the other being a character's. Both
   * have no likes and no threads, as nobody else is shown reacting to them.
   */
  isPrivate?: boolean
}

export const ME = '我'
/**
 * Paired by position, so the order of the names must follow the order of the slugs. The last three
 * slugs are also the characters' display names; the first is not, which is why its thread line
 * begins with the slug as well.
 */
const [LINGYU, XIAOMAN, GUYAN, AZHOU] = ['zoririduv', '林小满', '顾砚', '阿舟']

/** Those whose moments run from the start, with their covers. */
export const covers: Record<string, PictureName> = {
  [LINGYU]: 'rain-window',
  [XIAOMAN]: 'croissants',
  [GUYAN]: 'plum',
  [AZHOU]: 'sea',
}

/** High enough for one to show a week of posts and the other a month. */
export const affinities = { [GUYAN]: 26, [AZHOU]: 52 }

/** Who looked at the user's moments, and how many minutes ago. */
export const visitors: [slug: string, minutes: number][] = [
  [XIAOMAN, 35],
  [GUYAN, 410],
  [AZHOU, 1130],
  [XIAOMAN, 1700],
  [LINGYU, 3300],
]

/**
 * The days run from 9 down to 0, but posts of one day are not in order of time: on day 3, 07:20
 * stands before 01:10. Code that needs a timeline has to sort by the resulting time. The user's
 * first post is on day 5, so no post of an earlier day has `ME` among its likes or 我 in its
 * threads; keep to that when adding one. A thread line is split at the full-width "：", as in
 * "阿舟：比那个咸，没那个贵。", so the words after it should not hold a second one.
 */
export const pastPosts: PastPost[] = [
  {
    at: [9, '23:40'],
    by: GUYAN,
    text: '新到一册县志，虫蛀得像一张星图。估计要修到开春。',
    pictures: ['book'],
    likes: [AZHOU],
  },
  {
    at: [9, '06:10'],
    by: AZHOU,
    text: '夜车坐了十一个小时，录到三种不同的呼噜。车轮声反而是最安静的。',
    pictures: ['train'],
    likes: [XIAOMAN, GUYAN],
  },
  {
    at: [8, '21:15'],
    by: LINGYU,
    text: '今天又收到一把伞。架子上的第四十七把，还是没有人来问。',
    pictures: ['umbrella'],
  },
  { at: [8, '16:30'], by: GUYAN, text: '浆糊稀了一分，整页重来。与人无尤。', likes: [XIAOMAN] },
  {
    at: [7, '18:05'],
    by: AZHOU,
    text: '到海边了。本来只想录十分钟，回过神来天已经黑了。',
    pictures: ['sea', 'microphone'],
    likes: [XIAOMAN, GUYAN],
    threads: [['林小满：海是什么味道的！咸面包那种吗！', '阿舟：比那个咸，没那个贵。']],
  },
  {
    at: [6, '04:25'],
    by: XIAOMAN,
    text: '凌晨四点的街是我一个人的！路灯也是！',
    pictures: ['dawn'],
    likes: [AZHOU],
    threads: [['顾砚：我还没睡，分我一盏。']],
  },
  {
    at: [6, '22:50'],
    by: LINGYU,
    text: '末班车走了以后，候车室里只剩雨声。我不讨厌这个时候。',
    pictures: ['rain-window'],
  },
  {
    at: [5, '20:20'],
    by: ME,
    text: '第一次来，大家好。',
    likes: [XIAOMAN, GUYAN, AZHOU, LINGYU],
    threads: [
      ['林小满：欢迎欢迎！！明天第一炉给你留一个！', '我：那我要最酥的那个', '林小满：成交！'],
      ['顾砚：坐。茶自己倒。'],
      ['阿舟：来得正好，我刚按下录音键。'],
      ['zoririduv：你来了。'],
    ],
  },
  {
    at: [5, '15:10'],
    by: GUYAN,
    text: '书页里夹着一片一百年前的叶子。照原样放回去了，它比我先来。',
    pictures: ['book', 'tea'],
    likes: [AZHOU, ME],
  },
  {
    at: [4, '19:45'],
    by: AZHOU,
    text: '这一趟的存货，一次发完。每一张都有声音，可惜你们听不见。',
    pictures: ['train', 'tickets', 'dawn', 'noodles', 'sea', 'cat', 'microphone', 'rain-window', 'moon'],
    likes: [XIAOMAN, GUYAN, ME],
    threads: [
      ['林小满：第六张那只猫长得好像黄油！', '阿舟：天下橘猫是一家。'],
      ['顾砚：车票别折，折痕修不掉。'],
    ],
  },
  {
    at: [4, '23:30'],
    by: LINGYU,
    text: '整理了一下午旧车票。有一张的终点站已经不在了，我还是把它放在最上面。',
    pictures: ['tickets'],
    likes: [ME],
  },
  {
    at: [3, '07:20'],
    by: XIAOMAN,
    text: '黄油又混进后厨了！被请出去的时候一脸“我只是来视察”。',
    pictures: ['cat', 'croissants'],
    likes: [AZHOU, GUYAN, ME],
    threads: [['我：它有工资吗', '林小满：有！每天半根小鱼干！比我高！']],
  },
  {
    at: [3, '01:10'],
    by: GUYAN,
    text: '月亮不错。不是失眠，是加班。',
    pictures: ['moon'],
    likes: [AZHOU],
    threads: [['阿舟：你上次也是这么说的。', '顾砚：上次也是加班。']],
  },
  { at: [3, '21:00'], by: ME, text: '今天有点累，记一笔，明天会好的。', isPrivate: true },
  {
    at: [2, '12:40'],
    by: AZHOU,
    text: '车站对面的面馆，老板下面的声音比面还香。当然面也很香。',
    pictures: ['noodles'],
    likes: [XIAOMAN],
  },
  {
    at: [2, '16:00'],
    by: GUYAN,
    text: '窗外的梅枝，案上的书，手边的茶。今日无事，甚好。',
    pictures: ['plum', 'book', 'tea'],
    likes: [XIAOMAN, AZHOU],
  },
  { at: [2, '22:10'], by: LINGYU, text: '长椅的左边给你留着。不用现在来，知道就好。', isPrivate: true },
  {
    at: [1, '19:30'],
    by: ME,
    text: '下班路上的月亮，和一碗面。',
    pictures: ['moon', 'noodles'],
    likes: [XIAOMAN, GUYAN, AZHOU],
    threads: [['顾砚：面坨之前先吃，月亮不会跑。'], ['林小满：这个月亮好像可颂！！', '我：你看什么都像可颂']],
  },
  {
    at: [1, '14:20'],
    by: AZHOU,
    text: '把话筒插在草地里，自己躲远了。回来一听，录到的全是风在试音。',
    pictures: ['microphone'],
    likes: [GUYAN],
  },
  {
    at: [1, '23:05'],
    by: GUYAN,
    text: '补完第三十页。缺的那个字，上下文看是“归”。没敢填，留白。',
    likes: [AZHOU, XIAOMAN],
  },
  {
    at: [0, '04:40'],
    by: XIAOMAN,
    text: '第一炉出来啦！二十七层，一层都没塌！师傅说“嗯”，这是最高评价！',
    pictures: ['croissants', 'dawn', 'cat', 'tea'],
    likes: [GUYAN, AZHOU],
    threads: [['阿舟：掰开的声音能录一段给我吗？', '林小满：可以！但是掰开的那个归我吃！']],
  },
  { at: [0, '08:15'], by: LINGYU, text: '有人来认领了一只手套。他说另一只一直留着。', likes: [ME] },
  {
    at: [0, '09:30'],
    by: AZHOU,
    text: '下一站还没想好。哪里的声音好听，你们说。',
    pictures: ['tickets', 'train', 'sea'],
    likes: [XIAOMAN],
    threads: [['顾砚：图书馆闭馆前十分钟。']],
  },
]
