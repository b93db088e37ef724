import { onScopeDispose, shallowRef } from 'vue'
import { formatTime, twoDigits } from '../../kit/time.ts'
import { storedClockStyle } from '../widgets/clockStyle.ts'

export function clockTexts(now: Date) {
  const hour = now.getHours()
  const part = hour < 5 ? '深夜' : hour < 11 ? '晨间' : hour < 17 ? '午后' : hour < 22 ? '暮色' : '今夜'
  return {
    greeting: `${part}在场`,
    hours: twoDigits(hour),
    minutes: twoDigits(now.getMinutes()),
    date: formatTime(now, 'M月D日 · 星期W'),
  }
}

/** Greeting, time and date. The clock goes on while another screen is shown. */
export function useClock() {
  const clock = shallowRef(clockTexts(new Date()))
  // The style chosen in the widget gallery only sets how often the clock updates
  let style = storedClockStyle()
  let timer: ReturnType<typeof setInterval>

  const set = () => {
    const next = clockTexts(new Date())
    if (JSON.stringify(next) !== JSON.stringify(clock.value)) clock.value = next
  }
  const start = () => {
    clearInterval(timer)
    set()
    timer = setInterval(set, style === 'glass' ? 30_000 : 1000)
  }
  start()
  onScopeDispose(() => clearInterval(timer))

  return {
    clock,
    /** Rereads the stored style. True when it has changed. */
    takeStyle(): boolean {
      const stored = storedClockStyle()
      if (stored === style) return false
      style = stored
      start()
      return true
    },
  }
}
