/*
 * Computes what clocks show from the Date or hour passed in, without reading the current time
 * itself. Hand angles use the device's local time, while worldTimes shows the same moment in the
 * zone of each city.
 */
import { formatTime } from '../../../../kit/time.ts'

export const fullTime = (now: Date) => formatTime(now, 'HH:mm:ss')
export const fullDate = (now: Date) => formatTime(now, 'YYYY年M月D日')

/** Degrees, clockwise from twelve o'clock. */
export const handAngles = (now: Date) => ({
  hour: (now.getHours() % 12) * 30 + now.getMinutes() * 0.5,
  minute: now.getMinutes() * 6 + now.getSeconds() * 0.1,
  second: now.getSeconds() * 6,
})

/**
 * The order of these entries is the order of the worldTimes result.
 */
const zones = {
  北京: 'Asia/Shanghai',
  东京: 'Asia/Tokyo',
  伦敦: 'Europe/London',
  纽约: 'America/New_York',
  巴黎: 'Europe/Paris',
}

export const worldTimes = (now: Date) =>
  Object.entries(zones).map(([city, timeZone]) => ({
    city,
    time: now.toLocaleTimeString('en-GB', { timeZone, hour: '2-digit', minute: '2-digit' }),
    isHome: city === '北京',
  }))

const period = (name: string, line: string, from: string, to: string) => ({
  name,
  line,
  background: `linear-gradient(135deg, ${from}, ${to})`,
  isDark: name === '夜晚',
})

/**
 * Night spans midnight, so it is tested first; after that an upper bound is enough. Hour 10 is
 * still morning, 11 is noon and 17 is dusk.
 */
export function periodOf(hour: number) {
  if (hour < 5 || hour >= 20) return period('夜晚', '晚安好梦', '#2C3E50', '#1A1A2E')
  if (hour < 11) return period('清晨', '新的一天，充满希望', '#FFD89B', '#FFB88C')
  if (hour < 17) return period('正午', '阳光正好', '#89CFF0', '#4FACFE')
  return period('黄昏', '晚霞温柔', '#FF9A9E', '#FAD0C4')
}
