import type { ChatTimestamp } from '../../../contract/chat/chat.ts'
import { chatTsToMillis } from '../../../contract/chat/chat.ts'
import { DAY_MS } from '../../time.ts'
import { localTime } from '../localTime.ts'

/** Epoch microseconds as the stamp that clients know messages by: `20260105_213045_123456`, local time. */
export function stampOf(at: number): string {
  const seconds = localTime(Math.floor(at / 1000))
    .replace(/[-:]/g, '')
    .replace(' ', '_')
  return `${seconds}_${String(at % 1_000_000).padStart(6, '0')}`
}

/**
 * The epoch microseconds that a stamp in any of its forms can mean: none when it names no moment, and two in the hour
 * that the clocks repeat when summer time ends.
 */
export function placesOf(ts: ChatTimestamp | undefined): number[] {
  const digits = /^\d{8}_\d{6}_(\d{3,6})$/.exec(String(ts ?? ''))?.[1]
  const millis = chatTsToMillis(digits ? ts : typeof ts === 'string' && /^\d+$/.test(ts) ? Number(ts) : ts)
  if (!millis) return []
  const first = Math.round(millis * 1000) + (digits ? Number(digits.padEnd(6, '0')) : 0)
  const offsetAt = (moment: number) => new Date(moment).getTimezoneOffset()
  const second = first + (offsetAt(millis + DAY_MS) - offsetAt(millis)) * 60_000_000
  return digits && second > first && stampOf(second) === stampOf(first) ? [first, second] : [first]
}
