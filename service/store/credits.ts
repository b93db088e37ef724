import type { Store } from './store.ts'

/** Balances and their ledger. Each change of a balance writes its line in the same transaction. */
export function credits(store: Store) {
  const { db } = store
  const read = db.prepare('select credits from account where id = ?')
  // One statement, so that two charges at once can't both spend the last credits
  const change = db.prepare(
    'update account set credits = round(credits + ?1, 2) where id = ?2 and credits + ?1 >= 0 returning credits',
  )
  const note = db.prepare(
    'insert into credit_entry (account_id, amount, balance, note, created_at) values (?, ?, ?, ?, ?)',
  )
  const income = db.prepare(
    'select total(amount) as sum from credit_entry where account_id = ? and amount > 0',
  )
  const since = db.prepare(
    'select total(amount) as sum from credit_entry where account_id = ? and created_at >= ?',
  )
  const sumOf = (row: unknown) => Math.round((row as { sum: number }).sum * 100) / 100

  const move = (account: number, amount: number, reason: string) =>
    store.transaction(() => {
      const row = change.get(amount, account) as { credits: number } | undefined
      if (row) note.run(account, amount, row.credits, reason, Date.now())
      return row !== undefined
    })

  return {
    balance: (account: number) => (read.get(account) as { credits: number } | undefined)?.credits ?? 0,
    /** All that ever came in, and how the balance has changed since `day` began. */
    sums: (account: number, day: number) => ({
      topup: sumOf(income.get(account)),
      daily: sumOf(since.get(account, day)),
    }),
    /** Takes the price; false, and nothing taken, when the balance is too low. */
    charge: (account: number, price: number, reason: string) => move(account, -price, reason),
    give: (account: number, amount: number, reason: string) => move(account, amount, reason),
  }
}
