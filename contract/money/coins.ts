// Star coins, and what they buy: the wallet, the gift shop and the takeout menu.
import { fieldsOf, idOf, listOf, numberOf, recordOf, textOf } from '../fields.ts'

/** The exchange rate, and the step in which coins are exchanged and sent. */
export const COINS_PER_CREDIT = 100

/**
 * The lower bound is needed because 0 and negative multiples such as -200 also leave no remainder.
 * So 100 and 300 pass, while 0, 50 and 150 don't.
 */
export const isCoinAmount = (coins: number) => coins >= COINS_PER_CREDIT && coins % COINS_PER_CREDIT === 0

/** The coins to exchange so that `balance` covers `price`. */
export const coinsToExchange = (price: number, balance: number) =>
  Math.max(0, Math.ceil((price - balance) / COINS_PER_CREDIT) * COINS_PER_CREDIT)

export const starSendKinds = ['transfer', 'redpacket', 'group_redpacket'] as const
export type StarSendKind = (typeof starSendKinds)[number]

export interface StarWalletEntry {
  /** Above 0 for income. */
  amount: number
  type: string
  note: string
  /** Local time, as "2026-03-07 09:05:00". */
  time: string
}

export interface StarWallet {
  balance_coin: number
  log: StarWalletEntry[]
}

export interface Gift {
  id: string
  name: string
  emoji: string
  img: string
  /** Star coins for one piece. */
  price: number
}

export interface Dish extends Gift {
  shop_id: string
}

export interface TakeoutShop {
  id: string
  name: string
  emoji: string
  icon: string
  desc: string
  delivery_note: string
  mode: string
}

export interface GiftShop {
  gifts: Gift[]
  festival_gifts: Gift[]
  festival_name: string
  birthday_gift: Gift | null
  wish_ids: string[]
  wallet: { balance_coin: number }
}

export interface TakeoutMenu {
  shops: TakeoutShop[]
  items: Dish[]
  takeout_display_min: number
}

/**
 * Gives an entry for whatever it gets, so `listOf` drops none: an unreadable one stays in the log
 * with amount 0 and empty texts.
 */
function walletEntryOf(value: unknown): StarWalletEntry {
  const { amount, type, note, time } = recordOf(value)
  return { amount: numberOf(amount), type: textOf(type), note: textOf(note), time: textOf(time) }
}

/**
 * A reply that isn't a record gives a balance of 0 and an empty log instead of an error.
 */
export function starWalletOf(reply: unknown): StarWallet {
  const { balance_coin, log } = recordOf(reply)
  return { balance_coin: numberOf(balance_coin), log: listOf(log, walletEntryOf) }
}

/**
 * Returns undefined for what isn't a record, by which `listOf` drops the item and `giftShopOf`
 * arrives at null for the birthday gift. A record without an id is kept, with an empty one.
 */
function giftOf(value: unknown): Gift | undefined {
  // `recordOf` alone would turn null into an empty record, and a missing birthday gift into a
  // blank one.
  if (!fieldsOf(value)) return
  const { id, name, emoji, img, price } = recordOf(value)
  return {
    id: idOf(id),
    name: textOf(name),
    emoji: textOf(emoji),
    img: textOf(img),
    price: numberOf(price),
  }
}

function dishOf(value: unknown): Dish | undefined {
  const dish = giftOf(value)
  // `idOf` makes text of a numeric shop id, as `shopOf` does with its own, so 7 and "7" match.
  return dish && { ...dish, shop_id: idOf(recordOf(value).shop_id) }
}

function shopOf(value: unknown): TakeoutShop {
  const { id, name, emoji, icon, desc, delivery_note, mode } = recordOf(value)
  return {
    id: idOf(id),
    name: textOf(name),
    emoji: textOf(emoji),
    icon: textOf(icon),
    desc: textOf(desc),
    delivery_note: textOf(delivery_note),
    mode: textOf(mode),
  }
}

/**
 * Wished ids go through `idOf` like the ids of the gifts, so both compare as text. An unreadable
 * one becomes an empty text, which `listOf` keeps, since it drops only undefined.
 */
export function giftShopOf(reply: unknown): GiftShop {
  const shop = recordOf(reply)
  return {
    gifts: listOf(shop.gifts, giftOf),
    festival_gifts: listOf(shop.festival_gifts, giftOf),
    festival_name: textOf(shop.festival_name),
    birthday_gift: giftOf(shop.birthday_gift) ?? null,
    wish_ids: listOf(shop.wish_ids, idOf),
    wallet: { balance_coin: numberOf(recordOf(shop.wallet).balance_coin) },
  }
}

/**
 * The minimum falls back to 20 for a sent 0 as well as for a missing or unreadable number, because
 * `||` follows `numberOf`.
 */
export function takeoutMenuOf(reply: unknown): TakeoutMenu {
  const { shops, items, takeout_display_min } = recordOf(reply)
  return {
    shops: listOf(shops, shopOf),
    items: listOf(items, dishOf),
    takeout_display_min: numberOf(takeout_display_min) || 20,
  }
}
