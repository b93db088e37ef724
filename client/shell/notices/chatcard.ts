import { reactive } from 'vue'
import { deviceStorage } from '../../kit/storage.ts'
import { parseLocalTime } from '../../kit/time.ts'

export interface SpentCard {
  name?: string
  card_id?: number
  /** Local date and time, "2026-05-01 12:00:00". */
  expire_at?: string
}

interface CardState {
  active: boolean
  card_id: number
  hours: number
  usage_days: number
  expire_at: string
  /** When a running card ends. */
  usage_end_at: string
}

const SHOWN_MS = 4000
const ASK_EVERY_MS = 30_000

export const chatcardNotice = reactive({ show: false, title: '', text: '' })
let hideTimer: ReturnType<typeof setTimeout> | undefined

export function hideChatcardNotice() {
  clearTimeout(hideTimer)
  chatcardNotice.show = false
}

/** Tells that a chat card has run out, once for each card. */
export function showChatcardAlert(card: SpentCard) {
  const name = card.name || '畅聊卡'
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
  clearTimeout(hideTimer)
  hideTimer = setTimeout(hideChatcardNotice, SHOWN_MS)
}

function cardStateOf(reply: unknown): CardState {
  const { active, card_id, hours, usage_days, expire_at, usage_end_at } = (reply ?? {}) as Record<
    string,
    unknown
  >
  return {
    active: Boolean(active),
    card_id: Number(card_id) || 0,
    hours: Number(hours) || 0,
    usage_days: Number(usage_days) || 0,
    expire_at: typeof expire_at === 'string' ? expire_at : '',
    usage_end_at: typeof usage_end_at === 'string' ? usage_end_at : '',
  }
}

function cardName({ hours, usage_days }: CardState) {
  if (hours > 0) return `${hours}小时畅聊卡`
  return usage_days > 0 ? `${usage_days}天畅聊卡` : '畅聊卡'
}

let last = cardStateOf(undefined)
let timer: ReturnType<typeof setInterval> | undefined
let endTimer: ReturnType<typeof setTimeout> | undefined

/** The message after the end costs credits, so the end isn't left to the next round. */
function askAtEnd({ active, usage_end_at }: CardState) {
  clearTimeout(endTimer)
  const left = parseLocalTime(usage_end_at) - Date.now()
  // The time is given in whole seconds
  if (active && left > 0 && left < ASK_EVERY_MS) endTimer = setTimeout(() => void askChatcard(), left + 1000)
}

async function askChatcard() {
  try {
    const reply = await fetch('/api/server/chatcard-status')
    if (reply.status !== 200) return
    const now = cardStateOf(await reply.json())
    if (last.active && !now.active && last.card_id) {
      showChatcardAlert({ name: cardName(last), card_id: last.card_id, expire_at: last.expire_at })
    }
    last = now
    askAtEnd(now)
  } catch {
    // Asked again in half a minute; the last answer stands until then
  }
}

/** Watches the account's chat card for as long as the client runs. */
export function watchChatcard() {
  if (timer) return
  void askChatcard()
  timer = setInterval(() => void askChatcard(), ASK_EVERY_MS)
  // Reset while logged out, so that the next user's missing card isn't taken for an expired one
  window.addEventListener('rerev:auth-expired', () => {
    last = cardStateOf(undefined)
  })
}
