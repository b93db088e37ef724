/*
 * Simulates a month of one character's life and saves the result for the account. The life starts
 * 29 days ago and passes through `liveDay` once for each day up to today, with one decision made
 * on the way and achievements unlocked as affinity rises. The final state gets an open decision
 * and some unread letters before it is stored, and the bond is grown to match.
 */
import { seededRandom } from '../random.ts'
import type { Service } from '../service.ts'
import { unlockReached } from '../simulation/achievements.ts'
import { beginLife } from '../simulation/beginLife.ts'
import { liveDay } from '../simulation/liveDay.ts'
import { decide, openTurning } from '../simulation/turnings.ts'
import { type WorldWording, withWorld } from '../simulation/wordings.ts'
import { bonds } from '../store/characters/bonds.ts'
import { lives } from '../store/life/lives.ts'
import { addDays, localDay } from '../store/localTime.ts'
import { DAY_MS } from '../time.ts'

/**
 * Also the key under which the life is saved; moments.ts looks it up by the same name, so the two
 * must change together.
 */
const NAME = '林小满'
const DAYS = 30
/** High enough for her to share her diary when asked. */
const AFFINITY = 108
const UNREAD_LETTERS = 2

const entries = (...pairs: [string, string][]) => pairs.map(([time, activity]) => ({ time, activity }))

const world: WorldWording = {
  home: {
    city: '南城',
    district: '梧桐里',
    name: '面包店后巷的小屋',
    housing: '租住',
    description:
      '离店里只有两百步。厨房比卧室大，窗台上养着三罐酵种，每一罐都有名字，天没亮就能闻到街角的麦香。',
    neighbors: '楼下的陈奶奶用腌萝卜换她的吐司边，对门的高中生每天替她试吃新配方，评语永远是“还行”。',
  },
  job: { company: '半日面包', position: '面包学徒', industry: '烘焙' },
  friends: [
    { name: '阿禾', emoji: '🌾', relationship: '老朋友' },
    { name: '桃子', emoji: '🍑', relationship: '隔壁花店的店员' },
    { name: '七月', emoji: '🌙', relationship: '烘焙班同学' },
  ],
  weekday: entries(
    ['03:50', '第三个闹钟响，摸黑起床'],
    ['04:20', '到店揉面，把黄油请出后厨'],
    ['07:00', '第一炉可颂出炉，开门'],
    ['11:30', '和桃子在后巷一起吃饭'],
    ['14:00', '下班，沿着河散步回家'],
    ['17:30', '试一个新配方，改小店的菜单'],
    ['21:30', '困得东倒西歪，睡了'],
  ),
  weekend: entries(
    ['06:30', '想睡懒觉，还是醒了，喂酵种'],
    ['08:00', '沿河慢跑，终点是豆浆摊'],
    ['10:30', '去菜市场挑做馅的水果'],
    ['14:30', '约阿禾去别家面包店“考察”'],
    ['18:30', '在家慢慢做一顿饭'],
    ['21:45', '看着菜谱睡着了'],
  ),
  goal: {
    description: '开一家只有六个座位的小店',
    steps: ['写完菜单', '独立烤好一整炉可颂', '攒下第一台烤箱的钱', '看中一间小铺面'],
  },
}

/** The first user finds one life that has run for a month, with a decision waiting. It costs nothing. */
export function seedLife({ store, now }: Service, account: number, { history }: { history: boolean }) {
  if (!history) return
  const today = localDay(now())
  // One generator runs through all the steps, so an added or moved call that draws from it changes
  // everything simulated after it.
  const random = seededRandom(NAME)
  let life = withWorld(beginLife(NAME, null, addDays(today, 1 - DAYS), random), world)
  // Keeps the untouched goal, to be put back before each day that is more than six days ago.
  const { goal } = life

  for (let back = DAYS - 1; back >= 0; back--) {
    const day = addDays(today, -back)
    // Her goal is the work of years, so it moves during the last week only
    life = liveDay(back > 6 ? { ...life, goal } : life, day, back === 1, random)
    // Twelve days ago she takes the first choice of a decision. If none opens or the choice cannot
    // be made, the life goes on as it was.
    if (back === 12) {
      const turning = openTurning(life, 3, random)
      life = decide({ ...life, turning }, turning?.choices[0]?.label ?? '', day, random)?.life ?? life
    }
    // Affinity climbs in a straight line: 3.6 on the first day, 54 with 15 days to go, 108 today.
    life = unlockReached(life, AFFINITY * (1 - back / DAYS), now() - back * DAY_MS)
  }

  // The unlocks are listed as seeded and none as new. The last two letters stay unread: of five,
  // the first three are marked read.
  const state = JSON.stringify({
    ...life,
    turning: openTurning(life, 2, random),
    newUnlocks: [],
    seededUnlocks: Object.keys(life.unlocked),
    letters: life.letters.map((letter, index, all) => ({
      ...letter,
      read: index < all.length - UNREAD_LETTERS,
    })),
  })
  // The loop has already lived today, so `lived_until` is today and not yesterday.
  store
    .use(lives)
    .save(account, { key: NAME, state, is_enabled: 1, is_paused: 0, is_free: 1, lived_until: today })
  store.use(bonds).grow(account, NAME, AFFINITY, now() - 5 * DAY_MS)
}
