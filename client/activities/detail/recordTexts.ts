/*
 * Chooses the icon and the amount text for a won prize from its name and type.
 */
import type { WinRecord } from '../../../contract/play/activities.ts'

type Won = Pick<WinRecord, 'prize_name' | 'prize_type' | 'amount'>

export function recordIcon({ prize_name: name, prize_type: type }: Won) {
  // The first match wins, so a name with both 徽章 and 积分 gets the medal, even if its type is
  // credit.
  if (/徽章|勋章/.test(name) || type === 'badge') return '🏅'
  if (/称号|头衔/.test(name)) return '👑'
  if (/装扮|皮肤|服装/.test(name)) return '👗'
  if (/积分|金币|coin/i.test(name) || type === 'credit') return '💰'
  return /谢谢|感谢/.test(name) ? '🍀' : '🎁'
}

export function recordAmount({ prize_type: type, amount }: Won) {
  if (type === 'credit' && amount > 0) return `+${amount} 积分`
  return type === 'badge' ? '徽章' : ''
}
