// Wording that the dashboard and the panel have in common. Their other sums look alike but differ on purpose.
import type {
  LifeAchievement,
  LifeDream,
  LifeMood,
  LifeRecord,
  ScheduleEntry,
} from '../../../contract/characters/life.ts'
import { emptyText } from '../../kit/failedLoads.ts'

type Scale = (value: number) => string

/** Maps a value to a word: one for each threshold, highest first, plus a last one for values below them all. */
export const scaleOf =
  (thresholds: number[], words: string[]): Scale =>
  (value) =>
    words[thresholds.filter((threshold) => value < threshold).length] ?? ''

export const percentOf = (fraction: number) => Math.round(fraction * 100)
export const grouped = (amount = 0) => (Number(amount) || 0).toLocaleString()
/** "2025-03-07" becomes "03-07". */
export const shortDate = (date = '') => date.slice(5)

const bondWords = scaleOf(
  [2000, 1000, 500, 100],
  [
    '与你关系非常亲密，ta 很信任你',
    '你们已经是很好的朋友了',
    '你们越来越熟悉了',
    '你们正在慢慢熟悉',
    '你们刚认识不久',
  ],
)

export function affinityText(affinity: number, mood?: LifeMood) {
  const social = mood?.dimensions?.social ?? 0.5
  const aside = social < 0.3 ? '，不过 ta 最近心情不太好' : social >= 0.7 ? '，ta 现在心情不错' : ''
  return affinity ? bondWords(affinity) + aside : emptyText(bondWords(0) + aside)
}

const healthWord = scaleOf([0.9, 0.7, 0.4, 0.15], ['极佳', '健康', '疲惫', '生病', '病重'])

export const healthText = (level: number, trend?: string) =>
  healthWord(level) + (trend === 'improving' ? ' ↑' : trend === 'declining' ? ' ↓' : '')

export const eventFace = (sentiment: string) =>
  sentiment === 'positive' ? '😊' : sentiment === 'negative' ? '😔' : '😐'

export const isGoodDream = ({ mood_tag }: LifeDream) => mood_tag === 'happy' || mood_tag === 'romantic'
export const isBadDream = ({ mood_tag }: LifeDream) => mood_tag === 'anxious' || mood_tag === 'sad'
/** The episode of a serial dream; undefined for a single one. */
export const episodeOf = ({ arc, arc_step }: LifeDream) => (arc && arc_step) || undefined

export function scheduleOn({ schedule }: LifeRecord, date: Date): ScheduleEntry[] {
  const isWeekend = date.getDay() === 0 || date.getDay() === 6
  return (isWeekend ? schedule?.weekend : schedule?.weekday) ?? []
}

/** The last mood entry, and the latest one of another day. */
export function lastTwoDays(mood?: LifeMood) {
  const last = mood?.history?.at(-1)
  const before = mood?.history?.findLast(({ date }) => date !== last?.date)
  return last && before && { last, before }
}

export const unlockedLatestFirst = (achievements: LifeAchievement[]) =>
  achievements
    .filter(({ unlocked }) => unlocked)
    .toSorted((a, b) => (b.unlocked_at ?? '').localeCompare(a.unlocked_at ?? ''))
