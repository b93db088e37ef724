import type { CreditLedgerCategory, CreditLedgerEntry } from '../../../contract/money/credits.ts'
import { localTime } from '../localTime.ts'
import type { Store } from '../store.ts'
import { gifts } from './gifts.ts'

/** What the ledger says about a change of the balance. */
export interface LedgerLabel {
  category: CreditLedgerCategory
  /** The description that the user reads. */
  note: string
  /** The name of the character or feature. */
  role?: string | null
}

interface EntryRow extends Required<LedgerLabel> {
  amount: number
  balance: number
  created_at: number
}

const rounded = (amount: number) => Math.round(amount * 100) / 100

/** Balances count in hundredths. Anything that isn't at least one of them is a fault of the caller. */
function checkedAmount(amount: number): number {
  const checked = Number.isFinite(amount) ? rounded(amount) : 0
  if (checked > 0 && Number.isFinite(checked)) return checked
  throw new RangeError(`An amount of credits must be finite and above 0, not ${amount}`)
}

/** Balances and their ledger. Each change of a balance writes its line in the same transaction. */
export function credits(store: Store) {
  const { db } = store
  const read = db.prepare('select credits from account where id = ?')
  // One statement, so that two charges at once can't both spend the last credits
  const change = db.prepare(
    'update account set credits = round(credits + ?1, 2) where id = ?2 and credits + ?1 >= 0 returning credits',
  )
  const lastLine = '(select coalesce(max(line), 0) from credit_entry where account_id = ?1)'
  const addEntry = db.prepare(
    `insert into credit_entry (account_id, amount, balance, category, note, role, is_refund, created_at, line)
     values (?1, ?2, ?3, ?4, ?5, ?6, ?7, ?8, ${lastLine} + 1)`,
  )
  const income = db.prepare(
    'select total(amount) as sum from credit_entry where account_id = ? and amount > 0 and is_refund = 0',
  )
  const since = db.prepare(
    'select total(amount) as sum from credit_entry where account_id = ? and created_at >= ?',
  )
  const spent = db.prepare(
    'select total(-amount) as sum from credit_entry where account_id = ? and created_at >= ? and amount < 0 and not is_refund',
  )
  const under = db.prepare(
    `select total(amount) as sum from credit_entry
     where account_id = ? and created_at >= ? and category = ?
       and exists (select 1 from json_each(?) where substr(note, 1, length(value)) = value)`,
  )
  const bought = db.prepare(
    `select total(iif(is_refund, -1, 1)) as count from credit_entry
     where account_id = ? and category = ? and (amount < 0 or is_refund)`,
  )
  const entries = db.prepare(
    `select amount, balance, category, note, role, created_at from credit_entry
     where account_id = ?1 and line <= ${lastLine} - ?3 order by line desc limit ?2`,
  )
  const gaps = db.prepare(
    'select max(line) - min(line) + 1 - count(*) as count from credit_entry where account_id = ?',
  )
  const renumber = db.prepare(`
    update credit_entry set line = numbered.line from (
      select id, first_value(line) over lines + row_number() over lines - 1 as line from credit_entry
      where account_id = ? window lines as (order by line)
    ) as numbered
    where numbered.id = credit_entry.id and numbered.line != credit_entry.line`)
  const balance = (account: number) => (read.get(account) as { credits: number } | undefined)?.credits ?? 0
  const sumOf = (row: unknown) => rounded((row as { sum: number }).sum)

  const move = (account: number, amount: number, label: LedgerLabel, now: number, isRefund = false) =>
    store.transaction(() => {
      const row = change.get(amount, account) as { credits: number } | undefined
      if (!row) return false
      const { category, note, role } = label
      addEntry.run(account, amount, row.credits, category, note, role || null, Number(isRefund), now)
      return true
    })

  return {
    balance,
    /** All that ever came in, refunds aside, and how the balance has changed since `day` began. */
    sums: (account: number, day: number) => ({
      topup: sumOf(income.get(account)),
      daily: sumOf(since.get(account, day)),
    }),
    spentSince: (account: number, moment: number) => sumOf(spent.get(account, moment)),
    /** What came in less what was spent, over the lines whose note begins with one of these words. */
    netSince: (
      account: number,
      moment: number,
      { category, notes }: { category: CreditLedgerCategory; notes: string[] },
    ) => sumOf(under.get(account, moment, category, JSON.stringify(notes))),
    /** How many things of a kind were paid for and not given back. */
    purchases: (account: number, category: CreditLedgerCategory) =>
      (bought.get(account, category) as { count: number }).count,
    /** Newest first. */
    ledger: (account: number, limit: number, offset = 0): CreditLedgerEntry[] =>
      (entries.all(account, limit, offset) as unknown as EntryRow[]).map((row) => ({
        category: row.category,
        role: row.role ?? undefined,
        desc: row.note,
        amount: row.amount,
        balance: row.balance,
        ts: localTime(row.created_at),
      })),
    /** Takes the price; false, and nothing taken, when the balance is too low. */
    charge: (account: number, price: number, label: LedgerLabel, now: number) =>
      move(account, -checkedAmount(price), label, now),
    /** Income: a reward, a prize, a top-up. */
    give: (account: number, amount: number, label: LedgerLabel, now: number) =>
      store.transaction(() => {
        const income = checkedAmount(amount)
        if (move(account, income, label, now) && label.category !== 'topup')
          store.use(gifts).add(account, 'credits', income, label.note, now)
      }),
    /** The line for a change of the balance that has been made already, and is neither income nor spending. */
    noteCorrection(account: number, amount: number, note: string, now: number) {
      if (rounded(amount) !== 0)
        addEntry.run(account, rounded(amount), balance(account), 'other', note, null, 1, now)
    },
    /** After lines were taken out: a page of the ledger is found by the numbers of its lines. */
    closeGaps(account: number) {
      if (gaps.get(account)?.count) renumber.run(account)
    },
    /** Gives back a price; `label` is that of its charge. */
    refund: (account: number, price: number, label: LedgerLabel, now: number) =>
      void move(account, checkedAmount(price), { ...label, note: `${label.note}退回` }, now, true),
  }
}
