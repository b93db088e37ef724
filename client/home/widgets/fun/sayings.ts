/*
 * Picks a quote by the day of the year, going round the list.
 */
import { DAY_MS } from '../../../kit/time.ts'

const QUOTES = [
  '好运',
  '慢慢来，比较快',
  '今天的风很温柔',
  '好事正在路上',
  '记得抬头看看云',
  '你已经走了很远',
  '先吃饭，再想别的',
  '小事也值得高兴',
  '万事顺意',
  '有人正在想念你',
  '把日子过成喜欢的样子',
  '今晚会有好梦',
]

/** The same for everybody on one date. */
export function todayQuote(now = new Date()) {
  // Day 0 of January is 31 December, so 1 January gives 1.
  const day = Math.floor((now.getTime() - new Date(now.getFullYear(), 0, 0).getTime()) / DAY_MS)
  return QUOTES[day % QUOTES.length] ?? ''
}
