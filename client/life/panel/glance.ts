// What the panel derives from a life. Defaults and scales differ from the dashboard's.
import type { LifeAchievement, LifeDream, LifeMood, LifeRecord } from '../../../contract/characters/life.ts'
import {
  episodeOf,
  isBadDream,
  isGoodDream,
  lastTwoDays,
  percentOf,
  scaleOf,
  scheduleOn,
  unlockedLatestFirst,
} from '../shared/lifeWords.ts'

/**
 * An affinity of 60 gives 3, and from 2000 on it stays at 100.
 */
export const closenessPercent = (affinity: number) => Math.min(100, Math.round(affinity / 20))

/** The last entry whose hour has begun; before the first, the first. */
export function currentActivity(life: LifeRecord, now: Date): string | undefined {
  const entries = scheduleOn(life, now)
  // Only hours are compared, so an entry at 21:45 is current from 21:00. An unreadable time counts
  // as hour 0. The search runs from the end and relies on the entries being in order of time.
  return (entries.findLast(({ time }) => (Number.parseInt(time, 10) || 0) <= now.getHours()) ?? entries[0])
    ?.activity
}

/** A drop is also shown as steady. */
export function trendText(mood?: LifeMood): string {
  const days = lastTwoDays(mood)
  // A missing level becomes NaN rather than 0, so that it isn't taken for an unchanged mood, which
  // shows as ↑0.
  const change = percentOf((days?.last.level ?? Number.NaN) - (days?.before.level ?? Number.NaN))
  return change >= 0 ? `↑${Math.abs(change)}` : '持平'
}

/**
 * Both scales share these steps, so the face and the words change together; three steps separate
 * four values.
 */
const feelingSteps = [0.7, 0.5, 0.3]
const feelingFace = scaleOf(feelingSteps, ['😄', '🙂', '😐', '😔'])
const feelingWords = scaleOf(feelingSteps, ['心情很好', '心情不错', '心情一般', '心情低落'])

export function feelingOf(mood?: LifeMood) {
  const level = mood?.level ?? 0.5
  return { face: feelingFace(level), words: feelingWords(level) }
}

/** Goes by the world's date, not the device's. */
export function worldEventsOfToday({ events, _world_time }: LifeRecord) {
  const today = _world_time?.date_display ?? ''
  // '2024-05-03 08:00' is cut to its date and found in '2024-05-03 周五'. Undated events always
  // pass, and without a world date they are the only ones.
  return (events ?? []).filter(({ date }) => !date || today.includes(date.slice(0, 10)))
}

/**
 * An entry counts as exercise by its words, and a word of stopping or tiredness marks it as not
 * done: 今天没去跑步 matches 跑 but also 没.
 */
export const exercisesOf = ({ log }: LifeRecord) =>
  (log?.today ?? [])
    .filter(({ content }) => /训练|跑|锻炼|运动|散步|健身/.test(content))
    .map(({ content }) => ({ content, isDone: !/暂停|没|疲惫|不适|累/.test(content) }))

export function achievementSummary(all: LifeAchievement[]) {
  const unlocked = unlockedLatestFirst(all)
  return {
    count: unlocked.length,
    percent: all.length ? percentOf(unlocked.length / all.length) : 0,
    recent: unlocked.slice(0, 3),
    locked: all.filter((one) => !one.unlocked).slice(0, 3),
  }
}

export function dreamTitle(dream: LifeDream): string {
  const kind = isGoodDream(dream) ? '🌙 美梦' : isBadDream(dream) ? '🌧 噩梦' : '🌫 普通的梦'
  return episodeOf(dream) ? `${kind} · 📖 连载${dream.arc_step}` : kind
}
