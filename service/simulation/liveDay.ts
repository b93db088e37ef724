/*
 * Moves a life forward by one day and tells what it is doing at a given moment. A day draws
 * weather and happenings first; these then feed wallet, mood, health, memories and the day's log,
 * and last come the letter and the diary, which need the finished day. The choice of texts and the
 * drift of the levels read what earlier days left behind, so days have to be simulated one by one
 * and in order. The functions for the moment only read the schedule that the day put into
 * `log.today`.
 */
import type { LifeEvent, LifeRecord } from '../../contract/characters/life.ts'
import { pick } from '../random.ts'
import { daysBetween, localDay } from '../store/localTime.ts'
import { festivalsOn, isWeekend } from './days.ts'
import { stepGoal } from './goals.ts'
import {
  addEvents,
  filled,
  type Life,
  money,
  moodWord,
  newest,
  pickFresh,
  type Random,
  within,
} from './lifeState.ts'
import { turningOn } from './turnings.ts'
import { type Happening, happenings, worldOf } from './worlds.ts'
import { diaryOf, dreamOf, letterFor } from './writings.ts'

const skies = [
  { condition: '晴', emoji: '☀️', description: '天很高，影子很清楚' },
  { condition: '多云', emoji: '⛅️', description: '云走得很慢' },
  { condition: '阴', emoji: '☁️', description: '光很柔和' },
  { condition: '小雨', emoji: '🌧️', description: '雨声刚好盖过车声' },
]

/** Warmest in July, coldest in January. */
function skyOn(day: string, random: Random) {
  // Months count from 0 here. January gives a base of 5 degrees and July one of 29, and chance
  // shifts that by up to 3 either way.
  const month = Number(day.slice(5, 7)) - 1
  const sky = pick(skies, random)
  return {
    ...sky,
    temperature: Math.round(17 - 12 * Math.cos((month / 12) * 2 * Math.PI) + random() * 6 - 3),
  }
}

/** The wallet after a day: pay on the 10th, rent on the 1st, food every day, and what the day brought. */
function spend(life: Life, day: string, extras: { amount: number; note: string }[]): Life['wallet'] {
  const { wallet } = life
  // Relies on days written as YYYY-MM-DD: "2025-03-10" gives 10.
  const date = Number(day.slice(8))
  const moves = [
    ...(date === 10 && life.employment_status !== 'unemployed'
      ? [{ amount: wallet.monthly_income, note: '薪水' }]
      : []),
    ...(date === 1
      ? Object.entries(wallet.fixed_expenses).map(([key, amount]) => ({
          amount: -amount,
          note: key === 'rent' ? '房租' : '固定支出',
        }))
      : []),
    { amount: -money((wallet.monthly_expenses.food ?? 0) / 30), note: '吃饭' },
    ...extras,
  ].filter(({ amount }) => amount !== 0)
  // The balance adds the signed amounts, while the log stores them without a sign and tells the
  // direction by `type`. Moves of 0 were dropped above, so no empty lines reach the log.
  return {
    ...wallet,
    balance: moves.reduce((balance, { amount }) => balance + amount, wallet.balance),
    log: newest(
      [
        ...wallet.log,
        ...moves.map(({ amount, note }) => ({
          date: day,
          type: amount > 0 ? ('income' as const) : ('expense' as const),
          amount: Math.abs(amount),
          note,
        })),
      ],
      120,
    ),
  }
}

/** Simulates one day. `isAway`: the user didn't visit on that day. */
export function liveDay(life: Life, day: string, isAway: boolean, random: Random): Life {
  // The day on which the life started counts as day 1.
  const lived = daysBetween(life.startedOn, day) + 1
  const festivals = festivalsOn(day)
  const weather = skyOn(day, random)
  // Happenings that mention rain are possible only under a rainy sky.
  const possible = happenings.filter(({ text }) => !text.includes('雨') || weather.condition.includes('雨'))
  // The texts of the last five days. `flatMap` makes a new list, so the loop below can add to it
  // without touching the stored history.
  const told = life.log.history.slice(-5).flatMap((past) => past.events)
  const today: Happening[] = []
  // Two happenings on about 35 of 100 days, otherwise one. The first goes into `told`, so the
  // second differs from it as long as a fresh one is left.
  for (let count = random() < 0.35 ? 2 : 1; count > 0; count--) {
    const { title, text, ...effects } = pickFresh(possible, (one) => one.text, told, random)
    const chance = random() // Title and text speak of the same friend
    const fill = (line: string) => filled(line, life, () => chance)
    today.push({ ...effects, title: fill(title), text: fill(text) })
    told.push(fill(text))
  }
  // The aside is stored as the last line of each day's history, which is how it is found again
  // here. Only two days are looked at, so an aside may return sooner than a happening.
  const lately = life.log.history.slice(-2).flatMap((past) => past.events)
  const aside = pickFresh(worldOf(life.setting).moments, (moment) => moment, lately, random)

  // A mood effect of 0.08 or more in either direction leaves the event pending and without an
  // outcome; smaller ones are settled at once. Effects up to 0.02 count as neutral. The index
  // keeps the ids of two events on one day apart.
  const events = today.map(
    (happening, index): LifeEvent => ({
      id: `${day}-${index}`,
      date: day,
      title: happening.title,
      description: happening.text,
      sentiment: happening.mood > 0.02 ? 'positive' : happening.mood < -0.02 ? 'negative' : 'neutral',
      type: isAway ? 'offline' : 'daily',
      status: Math.abs(happening.mood) >= 0.08 ? 'pending' : 'resolved',
      outcome: Math.abs(happening.mood) >= 0.08 ? undefined : '就这样过去了',
    }),
  )
  const sum = (of: (happening: Happening) => number) => today.reduce((total, one) => total + of(one), 0)
  // Sums the mood effects of those happenings that belong to one side of life.
  const sideMood = (side: Happening['side']) => sum((one) => (one.side === side ? one.mood : 0))

  // Feelings drift back towards neutral
  const level = within(
    life.mood.level + (0.6 - life.mood.level) * 0.25 + sum((one) => one.mood) + festivals.length * 0.05,
  )
  // Health moves a fifth of the way to 0.85 each day before the happenings count: 0.6 becomes
  // 0.65.
  const health = within(life.health.level + (0.85 - life.health.level) * 0.2 + sum((one) => one.health ?? 0))
  // A happening states its money as a share of the monthly income: 0.05 of 6000 is 300. The wallet
  // has to be ready before the financial mood below, which reads the new balance.
  const wallet = spend(
    life,
    day,
    today.flatMap((one) =>
      one.money ? [{ amount: money(one.money * life.wallet.monthly_income), note: one.title }] : [],
    ),
  )
  // Savings of two months' income give a financial mood of 0.35 + 0.5 = 0.85. The other two keep
  // 80% of their value and gain 0.12, so without happenings they settle at 0.6.
  const dimensions = {
    financial: within(0.35 + wallet.balance / (wallet.monthly_income * 4)),
    social: within((life.mood.dimensions.social ?? 0.6) * 0.8 + 0.12 + sideMood('social')),
    work: within((life.mood.dimensions.work ?? 0.6) * 0.8 + 0.12 + sideMood('work')),
  }
  // Dreams are drawn from the state before this day. The returned step is stored even on a night
  // without a dream.
  const night = dreamOf(life, day, random)
  const schedule = (isWeekend(day) ? life.schedule?.weekend : life.schedule?.weekday) ?? []
  const change = level - life.mood.level
  // The first pending event of the day, in the order they were drawn. It becomes the day's only
  // memory; without one no memory is added.
  const strongest = events.find(({ status }) => status === 'pending')
  const anniversary = [7, 30, 100, 365].includes(lived)

  // The new state is complete except for letter and diary. Levels are compared with those of the
  // day before to get the trends, so `life` must stay the old state until the end. The growing
  // lists are cut to their newest entries, while the timeline keeps everything. On days away the
  // first event is appended to the offline narrative; on other days that text stays as it was.
  const next: Life = {
    ...life,
    weather,
    wallet,
    mood: {
      level,
      trend: change > 0.03 ? '上升' : change < -0.03 ? '下降' : '稳定',
      summary: events[0]?.description ?? '',
      dimensions,
      history: newest(
        [
          ...life.mood.history,
          {
            date: day,
            level,
            health,
            financial: dimensions.financial,
            social: dimensions.social,
            work: dimensions.work,
          },
        ],
        90,
      ),
    },
    health: {
      level: health,
      trend:
        health > life.health.level + 0.01
          ? 'improving'
          : health < life.health.level - 0.01
            ? 'declining'
            : 'stable',
      log: newest(
        [
          ...life.health.log,
          ...today.flatMap((one) => (one.health ? [{ date: day, delta: one.health, event: one.title }] : [])),
        ],
        60,
      ),
    },
    events: addEvents(life, ...events),
    log: {
      today: schedule.map(({ time, activity }) => ({ time, content: activity })),
      history: newest(
        [
          ...life.log.history,
          { date: day, events: [...events.map(({ description }) => description), aside] },
        ],
        60,
      ),
    },
    dreams: newest(night.dream ? [...life.dreams, night.dream] : life.dreams, 60),
    dreamStep: night.step,
    timeline: anniversary
      ? [
          ...life.timeline,
          {
            id: `day-${lived}`,
            date: day,
            category: 'anniversary',
            emoji: '🕯️',
            title: `第 ${lived} 天`,
            description: `在${life.environment.city}生活了 ${lived} 天。`,
          },
        ]
      : life.timeline,
    memories: strongest
      ? newest(
          [
            ...life.memories,
            {
              id: `memory-${day}`,
              date: day,
              topic: strongest.title,
              content: strongest.description,
              emotion: strongest.sentiment === 'negative' ? '低落' : '开心',
              strength: within(0.5 + Math.abs(sum((one) => one.mood)) * 3),
              tags: [strongest.sentiment === 'negative' ? '难忘' : '温暖'],
            },
          ],
          80,
        )
      : life.memories,
    ...stepGoal(life, random),
    turning: turningOn(life, lived, random),
    _cumulative_days: lived,
    _today_festivals: festivals,
    _today_narrative: `${events.map(({ description }) => description).join('')}${aside}`,
    _offline_narrative: isAway
      ? [life._offline_narrative, events[0]?.description].filter(Boolean).join('\n')
      : life._offline_narrative,
  }
  // Letter and diary are written from `next`, so that they see this day's mood, events and wallet
  // and not yesterday's.
  const letter = letterFor(next, day, lived)
  return {
    ...next,
    diary: newest(
      [
        ...life.diary,
        {
          date: day,
          weather: weather.condition,
          weather_emoji: weather.emoji,
          mood: moodWord(level),
          content: diaryOf(next, day, today, aside, random),
        },
      ],
      120,
    ),
    letters: newest(letter ? [...life.letters, letter] : life.letters, 60),
  }
}

/**
 * Must stay sorted by `from`, since the last entry that fits wins: 13 o'clock is still 中午. The
 * entry at 0 makes sure that every hour has a name.
 */
const partsOfDay = [
  { from: 0, name: '深夜' },
  { from: 5, name: '清晨' },
  { from: 8, name: '上午' },
  { from: 12, name: '中午' },
  { from: 14, name: '下午' },
  { from: 18, name: '晚上' },
  { from: 22, name: '夜里' },
]

/** What of today's log has happened by now. */
export function loggedBy(life: Life, moment: number) {
  // Local time as HH:MM. The comparison below is one of texts, which is right only while schedule
  // times have two-digit hours: "9:00" would sort after "10:00".
  const now = new Date(moment).toTimeString().slice(0, 5)
  return life.log.today.filter(({ time }) => time <= now)
}

/** What the world looks like at this moment of the day. */
export function worldTime(life: Life, moment: number): NonNullable<LifeRecord['_world_time']> {
  const date = new Date(moment)
  const hour = date.getHours()
  const part = partsOfDay.findLast(({ from }) => hour >= from)?.name ?? '深夜'
  // The last entry that has begun is what is being done now, so the schedule has to be in order of
  // time. Before the first entry, or with an empty log, the character is still asleep.
  const doing = loggedBy(life, moment).at(-1)?.content ?? '还在睡'
  return {
    // The life panel finds today's events by looking for their date in this text
    date_display: `${localDay(moment)} 周${'日一二三四五六'[date.getDay()]}`,
    time_of_day: part,
    description: `${life.environment.city}的${part}，${doing}`,
  }
}
