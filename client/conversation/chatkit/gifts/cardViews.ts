// What a gift or takeout card shows: its payload, else all that can be read back from its text.
import type { GiftBox, GiftItem } from '../../../../contract/chat/chat.ts'

/**
 * Variation selectors and joined parts count as one emoji, so a composed one isn't cut in half,
 * with its remainder left in the name.
 */
const leadingEmoji = /^\p{Extended_Pictographic}(?:\uFE0F|\u200D\p{Extended_Pictographic})*/u

/**
 * Falls back to 1 for whatever isn't a positive number: undefined, "abc", 0 and -2 all give 1,
 * while "3" gives 3.
 */
const quantityOf = (qty: unknown) => Math.max(1, Number(qty) || 1)

/** Splits a group card's trailing "（给 name）" from the rest. */
function cutReceiver(text: string) {
  const whole = text.trim()
  const start = whole.lastIndexOf('（给')
  // Counts only when the bracket closes the text: "🌹玫瑰（给 甲）" gives "🌹玫瑰" and "甲", but the same
  // words further in stay part of the rest.
  if (start < 0 || !whole.endsWith('）')) return { rest: whole, receiver: '' }
  return { rest: whole.slice(0, start).trim(), receiver: whole.slice(start + 2, -1).trim() }
}

/** Reads a piece such as "🌹玫瑰×3". */
function readItem(text: string): GiftItem {
  const counted = /×\s*(\d+)$/.exec(text)
  // Without a count the index is undefined and slice keeps the whole text; "🌹玫瑰×3" is cut before
  // the "×".
  const named = text.slice(0, counted?.index)
  const emoji = leadingEmoji.exec(named)?.[0] ?? ''
  return { emoji, name: named.slice(emoji.length).trim(), qty: quantityOf(counted?.[1]) }
}

function readGift(text: string): GiftBox {
  const { rest } = cutReceiver(text.replace(/^🎁\s*送出了/u, ''))
  // A full-width colon wins wherever it stands, so in "玫瑰：10:30见" the note is "10:30见" and its own
  // colon survives.
  const colon = rest.indexOf(rest.includes('：') ? '：' : ':')
  if (colon < 0) return { kind: 'gift', ...readItem(rest) }
  return { kind: 'gift', ...readItem(rest.slice(0, colon).trim()), note: rest.slice(colon + 1) }
}

function readTakeout(text: string): GiftBox {
  const { rest } = cutReceiver(text.replace(/^🍜\s*给你点了外卖[：:]?\s*/u, '').replace(/^🍜/u, ''))
  const pieces = rest.split(/[、,，]/).map((piece) => piece.trim())
  return { kind: 'takeout', items: pieces.filter(Boolean).map(readItem) }
}

export function giftViewOf(text: string, card?: GiftBox | null) {
  const gift = card?.kind === 'gift' ? card : readGift(text)
  return {
    name: gift.name || '礼物',
    emoji: gift.emoji || '🎁',
    picture: gift.img ?? '',
    qty: quantityOf(gift.qty),
    note: gift.note?.trim() ?? '',
    total: gift.total || gift.price || 0,
    receiver: gift.targetName || cutReceiver(text).receiver,
  }
}

/**
 * A takeout payload without items fails this test, which sends takeoutViewOf back to the text.
 */
export const listsDishes = (card?: GiftBox | null): card is GiftBox =>
  card?.kind === 'takeout' && Boolean(card.items?.length)

/** `menu` supplies the pictures of dishes that are known by name only. */
export function takeoutViewOf(text: string, card?: GiftBox | null, menu: GiftItem[] = []) {
  const order = listsDishes(card) ? card : readTakeout(text)
  const items = (order.items ?? []).map((item) => {
    const name = item.name || '外卖'
    // An item with an id keeps its own picture. Otherwise the last dish of that name on the menu
    // lends id and picture, and without a match the item stands as it is.
    const { id, img } = item.id ? item : (menu.findLast((dish) => dish.name === name) ?? item)
    return { name, emoji: item.emoji || '🍽️', qty: quantityOf(item.qty), id, img }
  })
  const [first, second] = items
  // Dishes 拉面×1, 饺子×2 and 可乐×1 give the title "拉面 等 3 样" and the line "饺子×2 · 等 3 样"; this counts
  // kinds, whereas `count` below adds up pieces, here 4.
  const more = `等 ${items.length} 样`
  let title = '一份外卖'
  let subLine = '商家正在准备'
  if (first) {
    title = second ? `${first.name} ${more}` : first.name
    subLine = second
      ? `${second.name}×${second.qty}${items.length > 2 ? ` · ${more}` : ''}`
      : `${first.qty} 份`
  }
  return {
    title,
    subLine,
    emoji: first?.emoji ?? '🍽️',
    /** In the order in which they are tried. */
    photos: [first?.id && dishPicture(first.id), first?.img],
    count: order.count || items.reduce((sum, { qty }) => sum + qty, 0),
    total: order.total ?? 0,
    minutes: order.eta ?? 0,
    shopName: order.shopName ?? '',
    receiver: card?.targetName || cutReceiver(text).receiver,
  }
}

export const dishPicture = (id: string) => `/takeout/${encodeURIComponent(id)}.webp`
