/*
 * Holds the one chat card notice that can show, and hides it again after four seconds. The device
 * remembers each card by its id, so a later call for the same card shows nothing.
 */
import { reactive } from 'vue'
import { deviceStorage } from '../../kit/storage.ts'
import { parseLocalTime } from '../../kit/time.ts'

export interface SpentCard {
  name?: string
  card_id?: number
  /** Local date and time, "2026-05-01 12:00:00". */
  expire_at?: string
}

const SHOWN_MS = 4000

export const chatcardNotice = reactive({ show: false, title: '', text: '' })
let hideTimer: ReturnType<typeof setTimeout> | undefined

export function hideChatcardNotice() {
  clearTimeout(hideTimer)
  chatcardNotice.show = false
}

/** Tells that a chat card has run out, once for each card. */
export function showChatcardAlert(card: SpentCard) {
  const name = card.name || '畅聊卡'
  // Without an id, or with 0, nothing is remembered and the notice shows each time.
  if (card.card_id) {
    const key = `rerev_chatcard_alerted_${card.card_id}` as const
    if (deviceStorage.text(key) !== undefined) return
    deviceStorage.setText(key, '1')
  }
  const hasExpired = parseLocalTime(card.expire_at ?? '') <= Date.now()
  Object.assign(chatcardNotice, {
    show: true,
    title: `🎟️ ${name}${hasExpired ? '已到期' : '已用完'}`,
    text: hasExpired ? '保质期已到，聊天已恢复扣积分' : '聊天已恢复扣积分，可去积分商城兑换新卡',
  })
  // An earlier notice's timer would cut this one short.
  clearTimeout(hideTimer)
  hideTimer = setTimeout(hideChatcardNotice, SHOWN_MS)
}
