import { COINS_PER_CREDIT, coinsToExchange } from '../../../contract/money/coins.ts'
import type { CoinShortfall } from '../../../contract/money/moneyReplies.ts'
import { Refusal } from '../../guards/refusal.ts'
import { paidWork } from '../../money/paidWork.ts'
import type { Service } from '../../service.ts'
import { usage } from '../../store/accounts/usage.ts'
import { characters, type StoredCharacter } from '../../store/characters/characters.ts'
import { presents } from '../../store/chats/presents.ts'
import { type StarLabel, starWallets } from '../../store/money/starWallets.ts'
import { lifeKeeper } from '../life/keeper.ts'

/** So that closeness can't simply be bought with one large sum. */
const MOST_AFFINITY = 20

interface Delivery {
  title: string
  /** What arrived, such as "玫瑰×2". */
  what: string
  note?: string
  /** In star coins. */
  value: number
  giftId?: string
  /** A wish come true or a birthday gift, which counts double. */
  isSpecial?: boolean
  /** The value itself goes into the character's purse. */
  isMoney?: boolean
}

export const withNote = (text: string, note = '') => (note.trim() ? `${text}（附言：${note.trim()}）` : text)

/** The steps that sends, gifts and orders share. All of them run inside the caller's transaction. */
export function giving(service: Service) {
  const { store, now } = service
  const wallets = store.use(starWallets)
  const records = store.use(characters)
  const pay = paidWork(service)
  const lives = lifeKeeper(service)

  /** False, and nothing moved, when the credits don't suffice. */
  function exchange(account: number, coins: number): boolean {
    const price = coins / COINS_PER_CREDIT
    if (!pay.charge(account, { price, category: 'gift', note: `兑换 ${coins} 星币` })) return false
    wallets.add(account, coins, { type: 'exchange', note: `${price} 积分兑换` }, now())
    return true
  }

  function deliver({ id, account, key }: StoredCharacter, delivery: Delivery) {
    const { title, what, note, value, giftId, isSpecial, isMoney } = delivery
    const description = withNote(what, note)
    const present = store.use(presents).add(id, description, giftId, now())
    lives.receivePresent(account, key, {
      id: `present-${present}`,
      title,
      description: `收到了${description}。`,
      affinity: Math.min(MOST_AFFINITY, Math.max(1, value / 100) * (isSpecial ? 2 : 1)),
      income: isMoney ? value : 0,
    })
  }

  return {
    exchange,
    deliver,
    deliverCoins: (character: StoredCharacter, coins: number, note?: string) =>
      deliver(character, { title: '收到你的星币', what: `${coins} 星币`, note, value: coins, isMoney: true }),

    /** A chat that has no id for its character names it instead. */
    receiver(account: number, key: string): StoredCharacter {
      const found =
        records.findCharacter(account, key) ?? records.list(account).find(({ name }) => name === key)
      if (!found) throw new Refusal(404, '没有这个角色')
      return found
    },

    /**
     * Takes the price of a gift or an order. Credits make up for missing coins only once the user has agreed.
     * Answers the refusal to send, or undefined when it is paid.
     */
    payForPurchase(
      account: number,
      price: number,
      label: StarLabel,
      mayExchange: boolean,
    ): CoinShortfall | undefined {
      const balance_coin = wallets.balance(account)
      const need_coin = coinsToExchange(price, balance_coin)
      if (need_coin > 0) {
        const need_credits = need_coin / COINS_PER_CREDIT
        const refusal = { success: false, balance_coin, need_coin, need_credits } as const
        if (!mayExchange && pay.balance(account) >= need_credits)
          return { ...refusal, error: '星币不足', require_convert: true }
        if (!exchange(account, need_coin))
          return { ...refusal, error: `星币不足，兑换所需的 ${need_credits} 积分也不够` }
      }
      wallets.spend(account, price, label, now())
      store.use(usage).count(account, 'gift', now())
    },
  }
}
