import type { StarWalletEntry } from '../../../contract/money/coins.ts'
import { localTime } from '../localTime.ts'
import type { Store } from '../store.ts'
import { gifts } from './gifts.ts'

export type StarLabel = Pick<StarWalletEntry, 'type' | 'note'>

/** The star coins of the accounts. Each change of a balance writes its log entry in the same transaction. */
export function starWallets(store: Store) {
  const { db } = store
  const open = db.prepare('insert or ignore into star_wallet (account_id) values (?)')
  const read = db.prepare('select balance, in_packets from star_wallet where account_id = ?')
  const change = db.prepare(
    'update star_wallet set balance = balance + ?1 where account_id = ?2 and balance + ?1 >= 0',
  )
  const addEntry = db.prepare(
    'insert into star_entry (account_id, amount, type, note, created_at) values (?, ?, ?, ?, ?)',
  )
  const entries = db.prepare(
    'select amount, type, note, created_at from star_entry where account_id = ? order by created_at desc, id desc limit ?',
  )
  const changePackets = db.prepare('update star_wallet set in_packets = in_packets + ? where account_id = ?')
  const readOwed = db.prepare('select amount from star_owed where character_id = ?')
  const setOwed = db.prepare(
    'insert into star_owed (character_id, amount) values (?1, ?2) on conflict do update set amount = ?2',
  )
  const hasReceipt = db.prepare('select 1 from star_receipt where account_id = ? and biz_key = ?')
  const addReceipt = db.prepare('insert into star_receipt (account_id, biz_key) values (?, ?)')

  const walletOf = (account: number) =>
    (read.get(account) as { balance: number; in_packets: number } | undefined) ?? {
      balance: 0,
      in_packets: 0,
    }
  const owedTo = (character: number) =>
    (readOwed.get(character) as { amount: number } | undefined)?.amount ?? 0

  const move = (account: number, amount: number, { type, note }: StarLabel, now: number) =>
    store.transaction(() => {
      open.run(account)
      if (change.run(amount, account).changes === 0) return false
      addEntry.run(account, amount, type, note, now)
      return true
    })

  return {
    balance: (account: number) => walletOf(account).balance,
    /** Newest first. */
    log: (account: number, limit: number): StarWalletEntry[] =>
      (entries.all(account, limit) as unknown as (StarLabel & { amount: number; created_at: number })[]).map(
        ({ created_at, ...entry }) => ({ ...entry, time: localTime(created_at) }),
      ),
    add: (account: number, coins: number, label: StarLabel, now: number) =>
      void move(account, coins, label, now),
    /** Like `add`, for coins that weren't paid for. */
    give: (account: number, coins: number, label: StarLabel, now: number) =>
      store.transaction(() => {
        move(account, coins, label, now)
        store.use(gifts).add(account, 'stars', coins, label.note, now)
      }),
    /** False, and nothing taken, when the balance is too low. */
    spend: (account: number, coins: number, label: StarLabel, now: number) =>
      move(account, -coins, label, now),

    /** Keeps spent coins until the character's receipt claims them. */
    holdFor: (character: number, coins: number) => void setOwed.run(character, owedTo(character) + coins),
    /** The same for a group red packet, of which any character may claim a share. */
    holdInPacket: (account: number, coins: number) => void changePackets.run(coins, account),
    /**
     * Takes held coins for a receipt. A receipt doesn't name its send, so the character's own coins go first and the
     * packets make up the rest: that way cards can be opened in any order.
     */
    claim: (account: number, character: number, coins: number, key: string) =>
      store.transaction((): 'claimed' | 'repeated' | 'uncovered' => {
        if (hasReceipt.get(account, key)) return 'repeated'
        const owed = owedTo(character)
        const own = Math.min(owed, coins)
        if (coins - own > walletOf(account).in_packets) return 'uncovered'
        setOwed.run(character, owed - own)
        changePackets.run(own - coins, account)
        addReceipt.run(account, key)
        return 'claimed'
      }),
  }
}
