import type { BigEvent } from '../characters/life.ts'
import { type Fields, fieldsOf, listOf, optionalNumber, optionalText } from '../fields.ts'
import type { Shortfall } from '../money/moneyReplies.ts'

/**
 * When a message was written. The service stamps `20260105_213045_123456`: local date, local time, microseconds; no two
 * messages of one conversation share a stamp. Entries that the client adds by itself have three digits at the end, or
 * are epoch milliseconds.
 */
export type ChatTimestamp = string | number

/** A song inside a message. */
export interface MusicCard {
  title: string
  artist: string
  url: string
  cover: string
  /** Set when the message held a bare link to the song. */
  source?: 'netease' | 'qq'
  id?: string
  platform?: string
}

export interface GiftItem {
  id?: string
  name?: string
  emoji?: string
  img?: string
  qty?: number
  price?: number
}

/** A gift or a takeout order that the user sent with a message. */
export interface GiftBox extends GiftItem {
  kind: 'gift' | 'takeout'
  total?: number
  targetName?: string
  note?: string
  shopName?: string
  items?: GiftItem[]
  count?: number
  /** Minutes until the order arrives. */
  eta?: number
}

/** One message of a conversation with a character. The history is a bare list of them, oldest first. */
export interface SkillMessage {
  /** "user" or "assistant"; anything else is a system note. */
  role: string
  content: string
  ts?: ChatTimestamp
  /** Addresses of the pictures shown with the message. */
  images?: string[]
  /** The pictures were already in the service's library when the user sent them. */
  lib_images?: boolean
  type?: 'voice'
  /** Address of the recording of a voice message, its length in seconds and its words. */
  audio?: string
  duration?: number
  asr?: string
  /** The service wants this reply spoken. */
  voice?: boolean
  musicCard?: MusicCard
  giftBox?: GiftBox
  replyTo?: { role: string; content: string }
  edited?: boolean
  liked?: boolean
  /** The `client_msg_id` of the send that brought it; older services don't tell it. */
  client_msg_id?: string
}

/** The service takes no longer text in one message. */
export const LONGEST_MESSAGE = 20_000

/** Body of `POST /api/chat/<slug>/send`. */
export interface SkillSendRequest {
  message: string
  /** Asks the character to search the whole conversation. */
  search: boolean
  userName: string
  /** Names this turn of the user; the same on every repeat of one request. */
  client_msg_id: string
  /** Pictures the user uploaded. */
  images?: string[]
  /** Pictures the service already holds. */
  lib_images?: string[]
  type?: 'voice'
  audio?: string
  duration?: number
  asr?: string
  /** One of the user's own stickers; its picture is in `lib_images`. */
  sticker_id?: string
  /** The message that this one quotes. */
  reply_to?: SkillMessage['replyTo']
}

export interface SafetyIntervention {
  /** "low" shows nothing. */
  level: string
  title: string
  text: string
  next_text?: string
  hotline?: boolean
  hotlines?: { name: string; tel: string }[]
  /** Sending is blocked for `ban_duration` seconds, until `expires_at` (epoch seconds). */
  banned?: boolean
  ban_duration: number
  expires_at: number
  button?: string
  /** Comforting words that are spoken. */
  ai_reply?: string
}

/** Answer of the send. The fields of a `Shortfall` come with status 403. */
export interface SkillSendReply extends Partial<Shortfall> {
  reply: string
  assistant_ts?: ChatTimestamp
  big_event?: BigEvent
  /** The chat card that ran out with this turn. */
  chatcard_just_expired?: { name?: string; card_id: number; expire_at?: string }
  type?: 'safety_intervention'
  safety?: SafetyIntervention
}

const stampOf = (value: unknown): ChatTimestamp | undefined =>
  typeof value === 'number' && value > 0 ? value : optionalText(value)

/** Drops undefined members. Written as a plain loop because histories are long. */
function said<T extends object>(record: T): T {
  const kept = {} as T
  for (const name in record) if (record[name] !== undefined) kept[name] = record[name]
  return kept
}

function musicCardOf(value: unknown): MusicCard | undefined {
  const card = fieldsOf(value)
  if (!card) return
  const { source } = card
  return said<MusicCard>({
    title: optionalText(card.title) ?? '',
    artist: optionalText(card.artist) ?? '',
    url: optionalText(card.url) ?? '',
    cover: optionalText(card.cover) ?? '',
    source: source === 'netease' || source === 'qq' ? source : undefined,
    id: typeof card.id === 'number' ? String(card.id) : optionalText(card.id),
    platform: optionalText(card.platform),
  })
}

function giftItemOf(value: unknown): GiftItem {
  const { id, name, emoji, img, qty, price } = fieldsOf(value) ?? {}
  return said<GiftItem>({
    id: optionalText(id),
    name: optionalText(name),
    emoji: optionalText(emoji),
    img: optionalText(img),
    qty: optionalNumber(qty),
    price: optionalNumber(price),
  })
}

function giftBoxOf(value: unknown): GiftBox | undefined {
  const box = fieldsOf(value)
  if (!box || (box.kind !== 'gift' && box.kind !== 'takeout')) return
  return said<GiftBox>({
    ...giftItemOf(box),
    kind: box.kind,
    total: optionalNumber(box.total),
    targetName: optionalText(box.targetName),
    note: optionalText(box.note),
    shopName: optionalText(box.shopName),
    items: Array.isArray(box.items) ? box.items.map(giftItemOf) : undefined,
    count: optionalNumber(box.count),
    eta: optionalNumber(box.eta),
  })
}

/** A message as the service stores it; undefined when it has no role. */
function skillMessageOf(stored: unknown): SkillMessage | undefined {
  const message = fieldsOf(stored)
  const role = optionalText(message?.role)
  if (!message || !role) return
  const quoted = fieldsOf(message.replyTo)
  const images = listOf(message.images).filter((image) => typeof image === 'string' && image !== '')
  return said<SkillMessage>({
    role,
    content: optionalText(message.content) ?? '',
    ts: stampOf(message.ts),
    images: images.length ? (images as string[]) : undefined,
    lib_images: message.lib_images === true || undefined,
    type: message.type === 'voice' ? 'voice' : undefined,
    audio: optionalText(message.audio),
    duration: optionalNumber(message.duration),
    asr: optionalText(message.asr),
    voice: message.voice === true || undefined,
    musicCard: musicCardOf(message.musicCard),
    giftBox: giftBoxOf(message.giftBox),
    replyTo: quoted && { role: optionalText(quoted.role) ?? '', content: optionalText(quoted.content) ?? '' },
    edited: message.edited === true || undefined,
    liked: message.liked === true || undefined,
    client_msg_id: optionalText(message.client_msg_id),
  })
}

/** A history answer; undefined when it isn't one, such as the body of a failure. */
export function skillMessagesOf(answer: unknown): SkillMessage[] | undefined {
  return Array.isArray(answer) ? answer.flatMap((message) => skillMessageOf(message) ?? []) : undefined
}

export function safetyOf(value: Fields): SafetyIntervention {
  return said<SafetyIntervention>({
    level: optionalText(value.level) ?? '',
    title: optionalText(value.title) ?? '',
    text: optionalText(value.text) ?? '',
    next_text: optionalText(value.next_text),
    hotline: value.hotline === true || undefined,
    hotlines: listOf(value.hotlines).flatMap((line) => {
      const { name, tel } = fieldsOf(line) ?? {}
      return optionalText(tel) ? { name: optionalText(name) ?? '', tel: String(tel) } : []
    }),
    banned: value.banned === true || undefined,
    ban_duration: optionalNumber(value.ban_duration) || optionalNumber(value.remaining_seconds) || 0,
    expires_at: optionalNumber(value.expires_at) ?? 0,
    button: optionalText(value.button),
    ai_reply: optionalText(value.ai_reply),
  })
}

export function bigEventOf(value: unknown): BigEvent | undefined {
  const event = fieldsOf(value)
  if (!event) return
  return said<BigEvent>({
    title: optionalText(event.title) ?? '',
    status: optionalText(event.status) ?? '',
    days_left: optionalNumber(event.days_left),
    description: optionalText(event.description) ?? '',
    user_choice: optionalText(event.user_choice),
    choices: listOf(event.choices).flatMap((choice) => {
      const label = optionalText(fieldsOf(choice)?.label)
      return label ? { label } : []
    }),
  })
}

function expiredCardOf(value: unknown): SkillSendReply['chatcard_just_expired'] {
  if (optionalText(value)) return { name: String(value), card_id: 0 }
  const card = fieldsOf(value)
  if (!card) return
  return said({
    name: optionalText(card.name),
    card_id: optionalNumber(card.card_id) ?? 0,
    expire_at: optionalText(card.expire_at),
  })
}

export function skillSendReplyOf(answer: unknown): SkillSendReply {
  const reply = fieldsOf(answer) ?? {}
  const isSafety = reply.type === 'safety_intervention'
  return said<SkillSendReply>({
    reply: optionalText(reply.reply) ?? '',
    assistant_ts: stampOf(reply.assistant_ts),
    big_event: bigEventOf(reply.big_event),
    chatcard_just_expired: expiredCardOf(reply.chatcard_just_expired),
    type: isSafety ? 'safety_intervention' : undefined,
    // Some interventions come in a field of their own, others are the answer itself
    safety: isSafety ? safetyOf(fieldsOf(reply.safety) ?? reply) : undefined,
    error: optionalText(reply.error),
    need: optionalNumber(reply.need),
    credits: optionalNumber(reply.credits),
  })
}

const twoDigits = (number: number) => String(number).padStart(2, '0')

/** The stamp of a moment, as the service writes them. */
export function chatStamp(moment: Date): string {
  const date = `${moment.getFullYear()}${twoDigits(moment.getMonth() + 1)}${twoDigits(moment.getDate())}`
  const time = [moment.getHours(), moment.getMinutes(), moment.getSeconds()].map(twoDigits).join('')
  return `${date}_${time}_${String(moment.getMilliseconds() * 1000).padStart(6, '0')}`
}

/** The moment of a stamp, to the minute, for what people read; undefined when there is none. */
export function parseChatTs(ts: ChatTimestamp | undefined): Date | undefined {
  const digits = String(ts ?? '')
  if (!digits) return
  const part = (from: number, to: number) => Number(digits.slice(from, to))
  const moment =
    digits.length === 13
      ? new Date(Number(digits))
      : new Date(part(0, 4), part(4, 6) - 1, part(6, 8), part(9, 11), part(11, 13))
  return Number.isNaN(moment.getTime()) ? undefined : moment
}

/** Epoch milliseconds of a stamp in any of the forms that were ever written; 0 when it names no moment. */
export function chatTsToMillis(ts: ChatTimestamp | undefined): number {
  if (typeof ts === 'number') return ts > 0 && ts < 1e12 ? ts * 1000 : ts
  const [, year, month, day, hour, minute, second = '0'] =
    /^(\d{4})(\d\d)(\d\d)_(\d\d)(\d\d)(\d\d)/.exec(ts ?? '') ??
    /^(\d{4})-(\d\d)-(\d\d)[ T](\d\d):(\d\d)(?::(\d\d))?/.exec(ts ?? '') ??
    []
  if (!year) return Number(ts) || 0
  return new Date(
    Number(year),
    Number(month) - 1,
    Number(day),
    Number(hour),
    Number(minute),
    Number(second),
  ).getTime()
}
