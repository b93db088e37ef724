/*
 * Turns the timestamps of photos into labels and sorts the photos into month and day groups for
 * the album. Every time is checked before it is formatted, so that a photo without a usable one
 * still gets a label and a group.
 */
import { daysBetween, formatTime } from '../../kit/time.ts'
import type { AlbumItem } from '../../shell/stores/album.ts'

const UNKNOWN = '日期未知'

const sourceLabels: Record<string, string> = { rerev: 'vu', group: '群聊', agent: '智能体', camera: '拍照' }
export const sourceLabel = ({ sourceType }: AlbumItem) => sourceLabels[sourceType] ?? '相册'

/**
 * Rejects zero, negative numbers and NaN, and also numbers too large for a Date, which give an
 * invalid one.
 */
const isValid = (time: number) => time > 0 && !Number.isNaN(new Date(time).getTime())
const format = (time: number, pattern: string, otherwise = '') =>
  isValid(time) ? formatTime(time, pattern) : otherwise

export const fullTime = (time: number) => format(time, 'YYYY年M月D日 HH:mm')

export function formatDayLabel(time: number, now = Date.now()) {
  if (!isValid(time)) return UNKNOWN
  const age = daysBetween(time, now)
  if (age === 0) return '今天'
  // A time in the future is neither 0 nor 1 day old and falls through to the plain date.
  if (age === 1) return '昨天'
  const isThisYear = new Date(time).getFullYear() === new Date(now).getFullYear()
  return formatTime(time, isThisYear ? 'M月D日' : 'YYYY年M月D日')
}

interface MonthGroup {
  label: string
  count: number
  days: { label: string; weekday: string; photos: AlbumItem[] }[]
}

/** Neighbouring photos of one month and of one day, in the order given. */
export function groupPhotos(photos: AlbumItem[], now = Date.now()): MonthGroup[] {
  const months: MonthGroup[] = []
  for (const photo of photos) {
    const monthLabel = format(photo.timestamp, 'YYYY年M月', UNKNOWN)
    // Only the last group is compared, so the input should be sorted by time: March, February,
    // March would give three groups, two of them with the same label.
    let month = months.at(-1)
    if (month?.label !== monthLabel) {
      month = { label: monthLabel, count: 0, days: [] }
      months.push(month)
    }
    month.count++
    const label = formatDayLabel(photo.timestamp, now)
    // A new month starts without days, so a day never continues across months. Photos without a
    // valid time share the unknown label for month and day, with an empty weekday.
    const day = month.days.at(-1)
    if (day?.label === label) day.photos.push(photo)
    else month.days.push({ label, weekday: format(photo.timestamp, '周W'), photos: [photo] })
  }
  return months
}
