import { randomUUID } from 'node:crypto'
import { type ChatCard, type ChatCardStatus, chatCardStatusOf } from '../../contract/chat/chatCards.ts'
import { Refusal } from '../guards/refusal.ts'
import type { Service } from '../service.ts'
import { localTime } from '../store/localTime.ts'
import { chatCards, type StoredCard } from '../store/money/chatCards.ts'
import { DAY_MS, HOUR_MS } from '../time.ts'

const ALL_CHATS = 'chat,agent,group'

type CardGrant = ({ hours: number } | { days: number }) & {
  source: string
  /** The occasion that a free card was given for; each bought card counts as its own occasion. */
  occasion?: string
  shelfDays?: number
}

const tenths = (value: number) => Math.round(value * 10) / 10
const endOf = (card: StoredCard) => (card.started_at === null ? undefined : card.started_at + card.length_ms)
/** With `unit`, the length as it is printed on the card. */
const lengthOf = ({ unit, length_ms }: StoredCard) =>
  tenths(length_ms / (unit === 'hours' ? HOUR_MS : DAY_MS))
const lengthText = (card: StoredCard) => `${lengthOf(card)}${card.unit === 'hours' ? '小时' : '天'}`

function statusAt(card: StoredCard, now: number) {
  if ((endOf(card) ?? card.expires_at) <= now) return 'expired'
  return card.started_at === null ? 'idle' : 'active'
}

function shown(card: StoredCard, now: number): ChatCard {
  const end = endOf(card)
  const isHourCard = card.unit === 'hours'
  const leftMs = end === undefined ? card.length_ms : Math.max(0, end - now)
  return {
    id: card.id,
    status: statusAt(card, now),
    source: card.source,
    hours: isHourCard ? lengthOf(card) : 0,
    used_hours: isHourCard ? (card.length_ms - leftMs) / HOUR_MS : 0,
    hours_left: isHourCard ? leftMs / HOUR_MS : 0,
    usage_days: isHourCard ? 0 : lengthOf(card),
    usage_end_at: end === undefined ? '' : localTime(end),
    expire_at: localTime(card.expires_at),
    scopes: card.scopes.split(','),
  }
}

/** An account's chat cards. A card waits until its owner activates it, and makes chat turns free while it runs. */
export function cardBag(service: Service) {
  const cards = service.store.use(chatCards)
  const list = (account: number) => cards.all(account).map((card) => shown(card, service.now()))

  function grant(account: number, { source, occasion = randomUUID(), shelfDays = 30, ...length }: CardGrant) {
    cards.add(account, {
      source,
      occasion,
      unit: 'hours' in length ? 'hours' : 'days',
      length_ms: 'hours' in length ? length.hours * HOUR_MS : length.days * DAY_MS,
      scopes: ALL_CHATS,
      expires_at: service.now() + shelfDays * DAY_MS,
    })
  }

  /** Call it within a transaction. A card that is running already goes into the new one, so that no time is lost. */
  function activate(account: number, id: number): { merged_tip?: string } {
    const now = service.now()
    const card = cards.all(account).find((own) => own.id === id)
    if (!card) throw new Refusal(404, '没有这张畅聊卡')
    const status = statusAt(card, now)
    if (status !== 'idle') throw new Refusal(409, status === 'active' ? '这张卡已在使用中' : '这张卡已过期')
    const running = cards.running(account, now).find(({ scopes }) => scopes === card.scopes)
    cards.start(id, running?.started_at ?? now, card.length_ms + (running?.length_ms ?? 0))
    if (!running) return {}
    cards.markMerged(running.id)
    return { merged_tip: `已与生效中的卡合并，延长${lengthText(card)}` }
  }

  function status(account: number): ChatCardStatus {
    const now = service.now()
    const all = list(account)
    const count = (wanted: string) => all.filter((card) => card.status === wanted).length
    const counts = {
      idle_count: count('idle'),
      expired_count: count('expired'),
      cards: count('idle') + count('active'),
    }
    const [card] = cards.running(account, now)
    if (!card) return chatCardStatusOf(counts)
    const usedMs = now - (card.started_at ?? now)
    return chatCardStatusOf({
      ...shown(card, now),
      ...counts,
      active: true,
      card_id: card.id,
      used_days: Math.floor(usedMs / DAY_MS),
      days_left: Math.ceil((card.length_ms - usedMs) / DAY_MS),
    })
  }

  const covers = (account: number, scope: string) =>
    cards.running(account, service.now()).some(({ scopes }) => scopes.split(',').includes(scope))

  /** The card whose expiry makes the skill chat cost credits again; each is reported once. */
  function justExpired(account: number) {
    const card = cards.takeEnded(account, service.now()).at(-1)
    if (!card || covers(account, 'chat')) return
    return { name: `${lengthText(card)}畅聊卡`, card_id: card.id, expire_at: localTime(card.expires_at) }
  }

  return { list, grant, activate, status, covers, justExpired }
}
