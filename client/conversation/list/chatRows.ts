/*
 * Turns the message list into rows for rendering, each with a key and, where time has passed, a
 * divider. ChatRows extends its cached rows while the list merely grows at its end on the same
 * day, and otherwise builds them anew. Keys and dividers depend on the messages already handled,
 * through counters and moments kept in the instance, so messages must pass through in list order
 * and each list needs its own instance.
 */
import { toRaw } from 'vue'
import { type ChatTimestamp, parseChatTs } from '../../../contract/chat/chat.ts'
import { clockTime, DAY_MS, formatTime } from '../../kit/time.ts'
import type { ChatEntry } from '../entries.ts'

/** A divider between messages that shows the time, or the day when a new one begins. */
interface Divider {
  type: 'time' | 'date'
  label: string
  key: string
}

interface ChatRow {
  key: string
  message: ChatEntry
  divider?: Divider
}

const APART_MS = 5 * 60_000

const isSameDay = (one: Date, other: Date) => one.toDateString() === other.toDateString()

function dayOf(moment: Date, today: string): string {
  const now = new Date()
  if (isSameDay(moment, now)) return today
  if (isSameDay(moment, new Date(now.getFullYear(), now.getMonth(), now.getDate() - 1))) return '昨天'
  // Rounded to whole days: Saturday 12:00 read on Thursday 09:30 is 4.9 days back, so 5, and gets
  // its weekday. From 6.5 days on a date is shown, since the weekday could be mistaken for the
  // current one.
  const age = Math.round((now.getTime() - moment.getTime()) / DAY_MS)
  if (age >= 0 && age < 7) return formatTime(moment, '星期W')
  return formatTime(moment, moment.getFullYear() === now.getFullYear() ? 'M月D日' : 'YYYY年M月D日')
}

export function dayLabel(ts: ChatTimestamp | undefined): string {
  const moment = parseChatTs(ts)
  return moment ? dayOf(moment, '今天') : ''
}

export function firstDividerLabel(ts: ChatTimestamp | undefined): string {
  const moment = parseChatTs(ts)
  // For today the day's name is empty, and trim removes the space left before the clock time.
  return moment ? `${dayOf(moment, '')} ${clockTime(moment)}`.trim() : ''
}

/**
 * The rendered rows, cached between changes: appending costs only the new messages, however long the conversation is.
 */
export class ChatRows {
  #rows: ChatRow[] = []
  /**
   * How often each stamp has occurred so far; the count ends the key, so two messages with one
   * stamp stay distinct.
   */
  #counts = new Map<string, number>()
  /**
   * The moment from which the five minutes are counted, normally that of the latest divider.
   */
  #anchor: Date | undefined
  /**
   * The latest readable moment of any message, with or without a divider; a new day is judged
   * against it.
   */
  #before: Date | undefined
  #today = ''

  /** `today` names the day on which the labels are read. */
  of(messages: ChatEntry[], today = new Date().toDateString()): ChatRow[] {
    // Messages are compared by identity, so one removed, replaced or put in front ends the
    // continuation. A new day does too, because labels such as 昨天 would be out of date.
    const isContinued =
      this.#today === today &&
      this.#rows.length <= messages.length &&
      this.#rows.every(({ message }, place) => message === messages[place])
    if (!isContinued) this.#forget()
    this.#today = today
    const added = messages
      .slice(this.#rows.length)
      .map((message, place) => this.#rowOf(message, this.#rows.length + place))
    // A new array is made only when rows were added; otherwise the caller gets the same one back.
    if (added.length) this.#rows = [...this.#rows, ...added]
    return this.#rows
  }

  #forget() {
    // All of these are reset together: counts left over would number the first message of a stamp
    // #2 and change its key.
    this.#rows = []
    this.#counts.clear()
    this.#anchor = undefined
    this.#before = undefined
  }

  #rowOf(message: ChatEntry, place: number): ChatRow {
    const { ts, _drawnAs = ts } = toRaw(message) // Keeps the list's render from depending on every single message
    const stamp = _drawnAs === undefined ? `i${place}` : String(_drawnAs)
    const count = (this.#counts.get(stamp) ?? 0) + 1
    this.#counts.set(stamp, count)
    const key = `${stamp}#${count}`
    return { key, message, divider: this.#dividerOf(ts, key, place === 0) }
  }

  #dividerOf(ts: ChatTimestamp | undefined, key: string, isFirst: boolean): Divider | undefined {
    const moment = parseChatTs(ts)
    const before = this.#before ?? moment
    // Must be stored before the returns below, and an unreadable time leaves the earlier moment in
    // place.
    this.#before = moment ?? before
    if (isFirst) {
      this.#anchor = moment
      return { type: 'time', label: firstDividerLabel(ts), key: `d0:${key}` }
    }
    if (!moment || !before) return
    if (!isSameDay(moment, before)) {
      this.#anchor = moment
      return { type: 'date', label: `${dayLabel(ts)} ${clockTime(moment)}`, key: `dd:${key}` }
    }
    // Still unset when the first message had no readable time; the first readable one then starts
    // the count without a divider.
    this.#anchor ??= moment
    // The distance counts in both directions, so a stamp five minutes or more before the anchor
    // also gets a divider.
    if (Math.abs(moment.getTime() - this.#anchor.getTime()) < APART_MS) return
    this.#anchor = moment
    return { type: 'time', label: clockTime(moment), key: `dt:${key}` }
  }
}
