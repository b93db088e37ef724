// Gifts and takeout orders as chat messages: their text forms and the payload kept beside the text.
import type { GiftBox } from '../../../../contract/chat/chat.ts'
import type { Gift } from '../../../../contract/money/coins.ts'

/** What `GiftTakeoutPanel` reports once a purchase is paid. */
export type GiftSent = { text: string; card: GiftBox } & (
  | { kind: 'gift'; name: string; emoji: string; qty: number; price: number; reaction: string }
  | { kind: 'takeout'; total: number; takeoutDisplayMin: number }
)

export type CartLine = Gift & { qty: number }

const GIFT = '🎁 送出了'
const TAKEOUT = '🍜 给你点了外卖'

export const isGiftCardText = (text: string) => text.startsWith(GIFT) || text.startsWith(TAKEOUT)

export const giftKindOf = (text: string): GiftBox['kind'] => (text.startsWith('🍜') ? 'takeout' : 'gift')

/** In a group the text also says whom the card is for. */
export const groupGiftText = (text: string, receiverName: string) => `${text}（给 ${receiverName}）`

export const totalOf = (lines: CartLine[]) => lines.reduce((sum, { price, qty }) => sum + price * qty, 0)

export function giftSent(gift: CartLine, note: string, targetName: string, reaction: string): GiftSent {
  const { id, name, img, qty, price } = gift
  const emoji = gift.emoji || '🎁'
  const total = price * qty
  return {
    kind: 'gift',
    text: `${GIFT} ${gift.emoji}${name}${qty > 1 ? `×${qty}` : ''}${note ? `：${note}` : ''}`,
    name,
    emoji,
    qty,
    price: total,
    reaction,
    card: { kind: 'gift', id, name: name || '礼物', emoji, img, qty, price, total, note, targetName },
  }
}

export function takeoutSent(
  items: CartLine[],
  order: { shopName: string; count: number; eta: number; targetName: string },
): GiftSent {
  const total = totalOf(items)
  return {
    kind: 'takeout',
    text: `${TAKEOUT}：${items.map(({ emoji, name, qty }) => `${emoji}${name}×${qty}`).join('、')}`,
    total,
    takeoutDisplayMin: order.eta,
    card: { kind: 'takeout', items, total, ...order },
  }
}
