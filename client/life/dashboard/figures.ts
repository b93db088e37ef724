// What the hero and the tabs 动态 and 档案 derive from a life.
import type { LifeMood, LifeRecord, Relationship } from '../../../contract/characters/life.ts'
import { DAY_MS, localDate, toMillis, twoDigits } from '../../kit/time.ts'
import { healthText, lastTwoDays, percentOf, scaleOf, scheduleOn } from '../shared/lifeWords.ts'

/**
 * Also false for undefined, NaN and infinity, so what passes can be calculated with.
 */
const isPositive = (value: number | undefined): value is number => Number.isFinite(value) && Number(value) > 0

/**
 * A whole number from 0 to 100, also for missing or broken input, so a ring can't overflow.
 */
export const clampedPercent = (value: number) => (isPositive(value) ? Math.min(100, Math.round(value)) : 0)

/**
 * Each scale has falling bounds and one word more than bounds, the last for values below them all.
 * A level of 0.5 misses 0.8 and 0.6, reaches 0.4 and gives the third.
 */
const moodFace = scaleOf([0.8, 0.6, 0.4, 0.2], ['😄', '🙂', '😐', '😞', '😢'])
const moodWord = scaleOf([0.8, 0.6, 0.4, 0.2], ['很开心', '不错', '一般', '低落', '很差'])
export const moodColour = scaleOf([0.7, 0.5, 0.3], ['#4ade80', '#a3e635', '#fbbf24', '#fb7185'])
const healthPhrase = scaleOf([0.85, 0.6, 0.4], ['身体很好', '身体还行', '身体欠佳', '身体不适'])
const partOfDay = scaleOf(
  [23, 20, 18, 14, 12, 8, 5],
  ['🌃 深夜', '🌙 晚上', '🌆 傍晚', '🌤️ 下午', '🌤️ 中午', '☀️ 上午', '🌅 清晨', '🌃 深夜'],
)

/** A missing level counts as medium for the text, and as 0 for the ring. */
export function moodOf({ mood }: LifeRecord) {
  const level = mood?.level || 0.5
  return {
    face: moodFace(level),
    text: moodWord(level),
    summary: mood?.summary || `${percentOf(level)}%`,
    percent: clampedPercent(100 * (mood?.level ?? 0)),
  }
}

export function healthOf({ health }: LifeRecord) {
  // A missing level is worded as 0.75, which reads as 身体还行, while the ring below stays at 0.
  const level = health?.level || 0.75
  return {
    phrase: healthPhrase(level),
    status: healthText(level, health?.trend),
    percent: clampedPercent(100 * (health?.level ?? 0)),
  }
}

export function intimacyOf(life: LifeRecord, { affinity, total_progress }: Relationship) {
  // The relationship's own affinity goes first; the life's value steps in when that is missing, 0
  // or negative.
  const value = [affinity, life._affinity?.value].find(isPositive)
  if (!value) return { value: 0, percent: 0 }
  return {
    value: Math.round(value),
    percent: clampedPercent(isPositive(total_progress) ? 100 * total_progress : value / 2),
  }
}

/**
 * The time of the life's own world goes before the clock of the device.
 */
export const timeOfDay = (life: LifeRecord, now: Date) =>
  life._world_time?.time_of_day || partOfDay(now.getHours())

/** The entry of this hour, else the one whose hour is nearest. */
export function activityNow(life: LifeRecord, now: Date): string {
  const entries = scheduleOn(life, now)
  const hour = now.getHours()
  // Compares full hours only: "13:30" counts as 13. An entry without a leading number gives NaN
  // and is filtered out below, since NaN would upset the sorting.
  const distance = ({ time }: { time: string }) => Math.abs(Number.parseInt(time, 10) - hour)
  // Three steps: an entry that starts with this hour, then the nearest, then simply the first. The
  // sort is stable, so of two equally near entries the one earlier in the list wins.
  const entry =
    entries.find(({ time }) => time?.startsWith(twoDigits(hour))) ??
    entries.filter((one) => !Number.isNaN(distance(one))).toSorted((a, b) => distance(a) - distance(b))[0] ??
    entries[0]
  return entry?.activity ?? '未知'
}

/**
 * Keeps the last five in the order of the list. The date must match the text of `localDate`
 * exactly.
 */
export const eventsOfToday = ({ events }: LifeRecord, now: Date) =>
  (events ?? []).filter(({ date }) => date === localDate(now)).slice(-5)

export const socialEntries = ({ log }: LifeRecord) =>
  (log?.today ?? [])
    .map(({ content }) => content)
    .filter((content) => /朋友|同事|一起|约|聚|社交|派对|喝|吃饭|玩|散步|聊/.test(content))

/**
 * `as const` keeps the keys literal, so that `changeOf` accepts only these and `level`.
 */
const dimensions = [
  ['financial', '财务'],
  ['social', '社交'],
  ['health', '健康'],
  ['work', '工作'],
] as const

/** The overall change since the day before, then the two dimensions that moved most. */
export function changesSinceYesterday(mood?: LifeMood) {
  const days = lastTwoDays(mood)
  if (!days) return []
  // In percentage points. A value missing on either day counts as 0.5, so work at 0.55 after a day
  // without it is a rise of 5.
  const changeOf = (key: 'level' | (typeof dimensions)[number][0]) =>
    percentOf((days.last[key] ?? 0.5) - (days.before[key] ?? 0.5))
  // Changes under 2 points are dropped as too small to tell, and the rest is sorted by size,
  // whether up or down.
  const moved = dimensions
    .map(([key, label]) => ({ label, change: changeOf(key) }))
    .filter(({ change }) => Math.abs(change) >= 2)
    .toSorted((a, b) => Math.abs(b.change) - Math.abs(a.change))
  // The overall change stays in front even when it is 0, which shows as ↑0%.
  return [{ label: '综合', change: changeOf('level') }, ...moved.slice(0, 2)].map(({ label, change }) => ({
    label,
    isRise: change >= 0,
    text: `${change >= 0 ? '↑' : '↓'}${Math.abs(change)}%`,
  }))
}

export function daysKnown(since: string | undefined, now: number) {
  const start = toMillis(since)
  // Counts full spans of 24 hours, not dates: 36 hours give 1. A start that yields no usable time
  // gives a question mark.
  return start ? Math.trunc((now - start) / DAY_MS) : '?'
}
