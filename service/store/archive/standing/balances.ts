import { credits } from '../../money/credits.ts'
import { gifts } from '../../money/gifts.ts'
import type { Store } from '../../store.ts'

/** By the name of the balance: "credits", "stars", "claw coins:" and a machine's id … */
export type Amounts = Record<string, number>

/** What was bought, less what was spent, on one device up to one of its backups. */
export interface Share {
  origin: string
  savedAt: number
  amounts: Amounts
}

const wallet = (column: string) => ({
  read: `select '' as name, ${column} as amount from star_wallet where account_id = ?1`,
  add: `insert into star_wallet (account_id, ${column}) select ?1, max(?2, 0) where ?3 = ''
    on conflict do update set ${column} = max(${column} + ?2, 0)`,
})

const clawColumns = ['coins', 'plays', 'wins', 'fragments', 'dry_spell']
const claw = (column: string) => ({
  read: `select activity_id as name, ${column} as amount from claw_player where account_id = ?1`,
  add: `insert into claw_player (account_id, activity_id, ${clawColumns.join()})
    select ?1, id, ${clawColumns.map((other) => (other === column ? 'max(?2, 0)' : '0')).join()} from activity where id = ?3
    on conflict do update set ${column} = max(${column} + ?2, 0)`,
})

/** How to read each kind of balance, and how to add ?2 to the one named ?3. None falls below 0. */
const kinds: Record<string, { read: string; add: string }> = {
  credits: {
    read: "select '' as name, credits as amount from account where id = ?1",
    add: "update account set credits = max(round(credits + ?2, 2), 0) where id = ?1 and ?3 = ''",
  },
  stars: wallet('balance'),
  'stars in packets': wallet('in_packets'),
  'stars owed': {
    read: 'select key as name, amount from star_owed join character on id = character_id where account_id = ?1',
    add: `insert into star_owed select id, max(?2, 0) from character where account_id = ?1 and key = ?3
      on conflict do update set amount = max(amount + ?2, 0)`,
  },
  ...Object.fromEntries(clawColumns.map((column) => [`claw ${column}`, claw(column)])),
}

export function plus(amounts: Amounts, other: Amounts = {}, sign: 1 | -1 = 1): Amounts {
  const sum = { ...amounts }
  for (const [name, amount] of Object.entries(other))
    sum[name] = Math.round(((sum[name] ?? 0) + sign * amount) * 100) / 100
  return sum
}

/**
 * Each balance is the sum of the account's gifts and of one share for every device that the account was used on. A
 * device knows how much of each other device's share it has adopted, and a restore adds only what has changed since.
 * So nothing counts twice, however often and by whichever way a backup arrives.
 */
export function balances(store: Store) {
  const { db } = store
  const statements = new Map(
    Object.entries(kinds).map(([kind, { read, add }]) => [
      kind,
      { read: db.prepare(read), add: db.prepare(add) },
    ]),
  )
  const list = db.prepare(
    'select origin, saved_at as savedAt, amounts from adopted_share where account_id = ?',
  )
  const keep = db.prepare('insert or replace into adopted_share values (?, ?, ?, ?)')

  const adopted = (account: number) =>
    list.all(account).map((row) => ({ ...row, amounts: JSON.parse(String(row.amounts)) }) as Share)

  const gifted = (account: number): Amounts => ({
    credits: store.use(gifts).total(account, 'credits'),
    stars: store.use(gifts).total(account, 'stars'),
  })

  function current(account: number) {
    const amounts: Amounts = {}
    for (const [kind, { read }] of statements)
      for (const { name, amount } of read.all(account))
        amounts[name ? `${kind}:${name}` : kind] = Number(amount)
    return amounts
  }

  /** This device's own share, and those that it has adopted. */
  function shares(account: number, origin: string, now: number): Share[] {
    const others = adopted(account)
    const notOwn = others.reduce((sum, { amounts }) => plus(sum, amounts), gifted(account))
    return [{ origin, savedAt: now, amounts: plus(current(account), notOwn, -1) }, ...others]
  }

  return {
    adopted,
    gifted,
    shares,
    /** Treats the own share like one that was adopted; the device begins another. An empty one is kept if it `isKnown`. */
    closeShare(account: number, origin: string, endedAt: number, isKnown: boolean) {
      const amounts = shares(account, origin, endedAt)[0]?.amounts ?? {}
      if (isKnown || Object.values(amounts).some(Boolean))
        keep.run(account, origin, endedAt, JSON.stringify(amounts))
    },
    /** Takes the newer shares of other devices, and the gifts that only they had given. Gives the change of the credits. */
    adopt(account: number, shares: Share[], newGifts: Amounts) {
      const known = adopted(account)
      let changes = newGifts
      for (const { origin, savedAt, amounts } of shares) {
        changes = plus(plus(changes, amounts), known.find((share) => share.origin === origin)?.amounts, -1)
        keep.run(account, origin, savedAt, JSON.stringify(amounts))
      }
      const before = store.use(credits).balance(account)
      for (const [balance, amount] of Object.entries(changes)) {
        const [kind = '', ...name] = balance.split(':')
        if (amount !== 0) statements.get(kind)?.add.run(account, amount, name.join(':'))
      }
      return store.use(credits).balance(account) - before
    },
  }
}
