// Transfers and red packets as chat messages: their text forms and the payload kept beside the text.
import type { StarSendKind } from '../../../../contract/money/coins.ts'

/** What `StarSendPage` reports once the coins are paid. */
export interface StarSent {
  kind: StarSendKind
  amount: number
  /** As typed. */
  note: string
  count: number
  coverTheme: string
  coverImg: string
}

export interface StarResult {
  /** The agent's id. */
  mid: string
  amount: number
  miss: boolean
  ts: number
  /** The business key of the share's receipt, until the service has answered it. */
  unreported?: string
}

/** A message's `rp`; in a private chat also its `star`. Older records may lack any field. */
export interface StarCard {
  /** Only in a private chat's `star`. */
  kind?: 'transfer' | 'redpacket'
  amount?: number
  count?: number
  members?: string[]
  targetId?: string
  targetName?: string
  note?: string
  opened?: boolean
  cover?: { theme?: string; img?: string }
  results?: StarResult[]
}

/** What the opener reads of a group or private message. */
export interface StarMessage {
  rp?: StarCard
  redpacket?: boolean
  transfer?: boolean
  text?: string
  agentId?: string
  ts?: number
  timestamp?: number
}

export type StarRevealed =
  | { winners: StarResult[]; amount: number; count: number }
  | { transfer: true; targetId: string; amount: number; note: string }

const TRANSFER = '⭐ 摘星转账'
const RED_PACKET = '✨ 撒星红包'
/** Read like `RED_PACKET`, but never written. */
const STARRED_RED_PACKET = '⭐ 撒星红包'
const GROUP_RED_PACKET = '🧧 群红包'
const GROUP_TRANSFER = '⭐ 转账'

const notePart = (note: string) => (note.trim() ? `：${note.trim()}` : '')

/** The text of a one-to-one card. */
export const starCardText = ({ kind, amount, note }: Pick<StarSent, 'kind' | 'amount' | 'note'>) =>
  `${kind === 'transfer' ? TRANSFER : RED_PACKET} ${amount} 星币${notePart(note)}`

export const groupStarCardText = ({ kind, amount, count, note }: StarSent, receiverName = '') =>
  kind === 'transfer'
    ? `${GROUP_TRANSFER} 转给 ${receiverName} ⭐${amount} 星币${notePart(note)}`
    : `${GROUP_RED_PACKET} ⭐${amount} 星币（${count} 个）${notePart(note)}`

/** True for the text of a one-to-one transfer or red packet. */
export const isStarCardText = (text: string) =>
  [TRANSFER, RED_PACKET, STARRED_RED_PACKET].some((prefix) => text.startsWith(prefix))

/** Which of the two a one-to-one card is. */
export const isRedPacketText = (text: string) =>
  [RED_PACKET, STARRED_RED_PACKET].some((prefix) => text.startsWith(prefix))

export function groupStarKindOf({ redpacket, transfer, text = '' }: StarMessage): StarCard['kind'] {
  if (redpacket || text.startsWith(GROUP_RED_PACKET)) return 'redpacket'
  return transfer || text.startsWith(GROUP_TRANSFER) ? 'transfer' : undefined
}

export const opensAsRedPacket = ({ redpacket, text = '' }: StarMessage) =>
  Boolean(redpacket) ||
  [GROUP_RED_PACKET, RED_PACKET, STARRED_RED_PACKET].some((prefix) => text.startsWith(prefix))

/** What a card without a payload says in its text, in any of the four forms. */
export function readStarText(text: string) {
  const amount = (groupStarKindOf({ text }) ? /⭐(\d+)\s*星币/ : /(?<!\d)(\d+)\s*星币/).exec(text)?.[1]
  const noteAt = text.indexOf('：')
  return {
    amount: Number(amount ?? 100),
    count: Number(/(?<!\d)(\d+)\s*个）/.exec(text)?.[1] ?? 1),
    targetName: /转给\s*(\S+)/.exec(text)?.[1] ?? '',
    note: noteAt < 0 ? '' : text.slice(noteAt + 1),
  }
}

const payloadOf = ({ amount, note, coverTheme, coverImg }: StarSent) => ({
  amount,
  note: note.trim(),
  opened: false,
  cover: { theme: coverTheme || 'hong', img: coverImg || '' },
})

export const groupRedPacketCard = (sent: StarSent, members: readonly string[]): StarCard => ({
  ...payloadOf(sent),
  count: sent.count,
  members: [...members],
})

export const groupTransferCard = (sent: StarSent, targetId: string, targetName: string): StarCard => ({
  ...payloadOf(sent),
  targetId,
  targetName,
})

/** A private chat's `star`. */
export function privateStarCard(sent: StarSent, agentId: string | undefined, targetName: string): StarCard {
  const card = { ...payloadOf(sent), targetId: agentId || 'private', targetName }
  return sent.kind === 'transfer'
    ? { ...card, kind: 'transfer' }
    : { ...card, kind: 'redpacket', count: 1, members: [card.targetId] }
}
