// Runs from the start on, so it is loaded with the login page; the notice comes when it is needed.
import { parseLocalTime } from '../../kit/time.ts'

interface CardState {
  active: boolean
  card_id: number
  hours: number
  usage_days: number
  expire_at: string
  /** When a running card ends. */
  usage_end_at: string
}

const ASK_EVERY_MS = 30_000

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
      const { showChatcardAlert } = await import('./chatcard.ts')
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
