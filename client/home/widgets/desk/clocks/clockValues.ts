import { clockTime, formatTime, HOUR_MS } from '../../../../kit/time.ts'

export const fullTime = (now: Date) => formatTime(now, 'HH:mm:ss')
export const fullDate = (now: Date) => formatTime(now, 'YYYY年M月D日')

/** Degrees, clockwise from twelve o'clock. */
export const handAngles = (now: Date) => ({
  hour: (now.getHours() % 12) * 30 + now.getMinutes() * 0.5,
  minute: now.getMinutes() * 6 + now.getSeconds() * 0.1,
  second: now.getSeconds() * 6,
})

const cities = [
  ['北京', 0],
  ['东京', 1],
  ['伦敦', -8],
  ['纽约', -13],
  ['巴黎', -7],
] as const

/** Fixed distances from the device's own time, without daylight saving. */
export const worldTimes = (now: Date) =>
  cities.map(([city, hours]) => ({
    city,
    time: clockTime(now.getTime() + hours * HOUR_MS),
    isHome: hours === 0,
  }))

const period = (name: string, line: string, from: string, to: string) => ({
  name,
  line,
  background: `linear-gradient(135deg, ${from}, ${to})`,
  isDark: name === '夜晚',
})

export function periodOf(hour: number) {
  if (hour < 5 || hour >= 20) return period('夜晚', '晚安好梦', '#2C3E50', '#1A1A2E')
  if (hour < 11) return period('清晨', '新的一天，充满希望', '#FFD89B', '#FFB88C')
  if (hour < 17) return period('正午', '阳光正好', '#89CFF0', '#4FACFE')
  return period('黄昏', '晚霞温柔', '#FF9A9E', '#FAD0C4')
}
