import type { DayNight } from './look.ts'

/** Sunrise and sunset of one day as local times, "06:10". */
export interface SunTimes {
  date: string
  sunrise: string
  sunset: string
}

/** It is light enough for the day look half an hour after sunrise. */
const DAWN_MINUTES = 30

/** Begin of day and night in minutes after midnight, while nobody knows today's sun times. */
const seasonTable = [
  { months: [5, 6, 7, 8, 9], day: 360, night: 1170 },
  { months: [11, 12, 1, 2], day: 465, night: 1050 },
  { months: [3, 4, 10], day: 420, night: 1110 },
]

function minutesOf(time: string) {
  const [hours, minutes] = time.split(':')
  return (Number(hours) || 0) * 60 + (Number(minutes) || 0)
}

export function dayOrNight(now: Date, sun?: SunTimes): DayNight {
  const season = seasonTable.find(({ months }) => months.includes(now.getMonth() + 1))
  const day = sun ? minutesOf(sun.sunrise) + DAWN_MINUTES : (season?.day ?? 360)
  const night = sun ? minutesOf(sun.sunset) : (season?.night ?? 1170)
  const minute = now.getHours() * 60 + now.getMinutes()
  return day <= minute && minute < night ? 'day' : 'night'
}
