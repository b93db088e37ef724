// Chat cards, and the mall that sells them. Times are local, as "2026-03-07 09:05:00".
import { fieldsOf, numberOf, recordOf, textOf, textsOf } from '../fields.ts'

export interface MallGoods {
  id: number | string
  /** "chatcard", or the kind of an ordinary item. */
  type: string
  name: string
  emoji: string
  description: string
  cost: number
  /** 0 means unlimited. */
  stock: number
  usage_days: number
  /** The shelf life of a chat card. */
  duration_days: number
}

export interface ChatCard {
  id: number | string
  /** "active", "idle" or "expired". */
  status: string
  /** "exchange", "claim", "admin", "newcomer", or where else it came from. */
  source: string
  /** Above 0 for an hour card, 0 for a day card. */
  hours: number
  used_hours: number
  /** In hours, with fractions. */
  hours_left: number
  usage_days: number
  usage_end_at: string
  /** The end of the shelf life. */
  expire_at: string
  /** The kinds of chat that are free. */
  scopes: string[]
}

export interface ChatCardStatus {
  active: boolean
  card_id: number
  days_left: number
  expire_at: string
  usage_end_at: string
  usage_days: number
  used_days: number
  scopes: string[]
  idle_count: number
  expired_count: number
  /** Cards that are running or waiting. */
  cards: number
  hours: number
  hours_left: number
}

/** An id goes back to the service in the type in which it came. */
export const sentIdOf = (value: unknown) => (typeof value === 'number' ? value : textOf(value))

export function goodsOf(value: unknown): MallGoods | undefined {
  const fields = fieldsOf(value)
  if (!fields) return
  return {
    id: sentIdOf(fields.id),
    type: textOf(fields.type),
    name: textOf(fields.name),
    emoji: textOf(fields.emoji) || '🎁',
    description: textOf(fields.description),
    cost: numberOf(fields.cost),
    stock: numberOf(fields.stock),
    usage_days: numberOf(fields.usage_days),
    duration_days: numberOf(fields.duration_days),
  }
}

export function chatCardOf(value: unknown): ChatCard | undefined {
  const fields = fieldsOf(value)
  if (!fields) return
  return {
    id: sentIdOf(fields.id),
    status: textOf(fields.status),
    source: textOf(fields.source),
    hours: numberOf(fields.hours),
    used_hours: numberOf(fields.used_hours),
    hours_left: numberOf(fields.hours_left),
    usage_days: numberOf(fields.usage_days),
    usage_end_at: textOf(fields.usage_end_at),
    expire_at: textOf(fields.expire_at),
    scopes: textsOf(fields.scopes),
  }
}

/** Without a value, the status of a user who has no cards. */
export function chatCardStatusOf(value?: unknown): ChatCardStatus {
  const fields = recordOf(value)
  return {
    active: Boolean(fields.active),
    card_id: numberOf(fields.card_id),
    days_left: numberOf(fields.days_left),
    expire_at: textOf(fields.expire_at),
    usage_end_at: textOf(fields.usage_end_at),
    usage_days: numberOf(fields.usage_days),
    used_days: numberOf(fields.used_days),
    scopes: textsOf(fields.scopes),
    idle_count: numberOf(fields.idle_count),
    expired_count: numberOf(fields.expired_count),
    cards: numberOf(fields.cards),
    hours: numberOf(fields.hours),
    hours_left: numberOf(fields.hours_left),
  }
}
