import { recordOf, textOf } from '../fields.ts'

export interface RealnameStatus {
  verified: boolean
  maskedName: string
  maskedCertNo: string
  time: string
  minor: boolean
}

export function realnameStatusOf(reply: unknown): RealnameStatus {
  const verified = recordOf(reply).verified === true
  const { maskedName, maskedCertNo, time, minor } = recordOf(verified ? reply : undefined)
  return {
    verified,
    maskedName: textOf(maskedName),
    maskedCertNo: textOf(maskedCertNo),
    time: textOf(time),
    minor: Boolean(minor),
  }
}

/** What is wrong with a trimmed name; empty when nothing is. */
export function realNameProblem(name: string) {
  if (!name) return '请填写姓名'
  if (name.length < 2 || name.length > 20) return '姓名长度应为2~20位'
  return /^[\u4e00-\u9fa5A-Za-z·]+$/.test(name) ? '' : '姓名仅支持中文或字母'
}

/** The birth date in an identity number; undefined when the calendar has no such day. */
export function birthDateOf(number: string): Date | undefined {
  const year = Number(number.slice(6, 10))
  const month = Number(number.slice(10, 12)) - 1
  const day = Number(number.slice(12, 14))
  const date = new Date(year, month, day)
  return year >= 1900 && year <= 2200 && date.getMonth() === month && date.getDate() === day
    ? date
    : undefined
}

const WEIGHTS = [7, 9, 10, 5, 8, 4, 2, 1, 6, 3, 7, 9, 10, 5, 8, 4, 2]
const CHECK_CHARACTERS = '10X98765432'

/** Form, birth date and check character of a citizen identity number (GB 11643). The region isn't looked up. */
export function checkResidentIdNumber(typed?: string | null) {
  const number = (typed ?? '').toUpperCase()
  if (!/^\d{17}[\dX]$/.test(number) || !birthDateOf(number)) return false
  const sum = WEIGHTS.reduce((total, weight, place) => total + weight * Number(number[place]), 0)
  return number[17] === CHECK_CHARACTERS[sum % 11]
}

/** What a minor is told of that only adults may do, by the client and by the service. */
export const adultsOnly = {
  publishRole: '未成年人发布内容需监护人同意',
  cloneVoice: '未成年人克隆音色需监护人同意',
  bindMessenger: '未满 18 周岁不得开启第三方聊天通道',
}
