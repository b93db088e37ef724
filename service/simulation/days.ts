import { addDays } from '../store/localTime.ts'

export const isWeekend = (day: string) => [0, 6].includes(new Date(`${day}T12:00:00`).getDay())

interface Festival {
  name: string
  description: string
  effect: string
}

const bySun: Record<string, [string, string]> = {
  '1-1': ['元旦', '新的一年，从一顿热饭开始'],
  '2-14': ['情人节', '街上到处是花'],
  '6-1': ['儿童节', '大人也可以领一颗糖'],
  '10-1': ['国庆节', '街上很热闹'],
  '12-24': ['平安夜', '收到一个包得很认真的苹果'],
  '12-25': ['圣诞节', '橱窗里亮着小灯'],
}

const byMoon: Record<string, [string, string]> = {
  '1-1': ['春节', '贴了春联，有一点歪'],
  '1-15': ['元宵节', '煮了两碗汤圆'],
  '5-5': ['端午节', '粽子选了甜的'],
  '7-7': ['七夕', '今晚的星星很近'],
  '8-15': ['中秋节', '月亮很圆，想给你看'],
  '9-9': ['重阳节', '登高，风很大'],
}

const moonCalendar = new Intl.DateTimeFormat('en-u-ca-chinese', { month: 'numeric', day: 'numeric' })

/** In these years the new moon of the first month falls close to midnight, and `Intl` is off by a day. */
const firstMonthOff: Record<string, number> = { '2027': 1, '2030': -1 }

export function festivalsOn(day: string): Festival[] {
  const date = new Date(`${day}T12:00:00`)
  const shift = date.getMonth() < 3 ? firstMonthOff[date.getFullYear()] : undefined
  const moonDate = new Date(`${addDays(day, shift ?? 0)}T12:00:00`)
  const parts = Object.fromEntries(
    moonCalendar.formatToParts(moonDate).map(({ type, value }) => [type, value]),
  )
  return [
    bySun[`${date.getMonth() + 1}-${date.getDate()}`],
    byMoon[`${parts.month}-${parts.day}`], // A leap month reads "6bis" and has no festival
  ].flatMap((festival) =>
    festival ? [{ name: festival[0], description: festival[1], effect: '心情变好' }] : [],
  )
}
