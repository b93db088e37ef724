import { checkins } from '../../money/checkins.ts'
import { credits } from '../../money/credits.ts'
import { starterGift } from '../../money/gifts.ts'
import type { Store } from '../../store.ts'
import type { Row } from '../archivedTables.ts'
import { rowsIn, type TablePart } from '../parts.ts'
import { statementCache } from '../statementCache.ts'
import type { SlicedWork, Writes } from '../undoLog.ts'
import { withdrawals } from '../withdrawals.ts'
import { type Amounts, balances, plus, type Share } from './balances.ts'
import { branches } from './branches.ts'
import { describedStanding, type StandingTable, standingMerge } from './standingRows.ts'

export interface StandingHead {
  /** The share of the device that wrote this comes first. */
  shares: Share[]
  nickname: string
  openedAt: number
}

/** An account's standing as one device has saved it. */
export interface Standing extends StandingHead {
  parts: Iterable<TablePart>
}

export function standingHead(store: Store, account: number, now: number): StandingHead {
  const { nickname, created_at } =
    store.db.prepare('select nickname, created_at from account where id = ?').get(account) ?? {}
  return {
    shares: store.use(balances).shares(account, store.use(branches).of(account).id, now),
    nickname: String(nickname),
    openedAt: Number(created_at),
  }
}

/**
 * Takes over what other devices have saved of the account's standing, as a part of a restore. A copy of this folder
 * counts as another device for what was done there.
 */
export function standingAdoption(store: Store, account: number, writes: Writes) {
  const prepared = store.use(statementCache)
  const money = store.use(balances)
  const withdrawn = store.use(withdrawals)
  const ownBranch = store.use(branches).of(account).id
  const newShares = new Map<string, Share>()
  const heads: StandingHead[] = []
  const savedAtOf = new Map(money.adopted(account).map(({ origin, savedAt }) => [origin, savedAt]))
  let newGifts: Amounts = {}
  /** The sum of the ledger's lines that were added, less those that were taken out. */
  let booked = 0

  const isNews = ({ origin, savedAt }: Share) =>
    origin !== ownBranch && savedAt > (savedAtOf.get(origin) ?? 0)
  const first = (sql: string) => prepared(sql).get(account) as Row | undefined

  /** Both devices have booked a starter gift; the log keeps the earlier one. Returns the rows to add. */
  function withOneStarterGift(table: StandingTable, rows: Row[]) {
    const isGift = ({ note }: Row) => note === starterGift.note
    const theirs = rows.find(isGift)
    const order = table.name === 'credit_entry' ? 'line' : 'created_at'
    const ours = first(`select * from ${table.name} where account_id = ? order by ${order} limit 1`)
    if (!theirs || !ours || !isGift(ours)) return rows
    if (Number(theirs.created_at) >= Number(ours.created_at)) return rows.filter((row) => row !== theirs)
    writes.remove(table, ours)
    if (table.name === 'credit_entry') booked -= Number(ours.amount)
    return rows
  }

  /** The lines are numbered without gaps, so new ones can only go before or after all others. */
  function* addLedgerLines(table: StandingTable, rows: Row[]): SlicedWork {
    const end = (order: string) =>
      first(`select line, created_at from credit_entry where account_id = ? order by line ${order} limit 1`)
    const beginning = Number(end('asc')?.created_at ?? 0)
    const isEarlier = ({ created_at }: Row) => Number(created_at) < beginning
    for (const row of [...rows.filter(isEarlier).reverse(), ...rows.filter((row) => !isEarlier(row))]) {
      const [order, step] = isEarlier(row) ? ['asc', -1] : ['desc', 1]
      writes.insert(table, { ...row, line: Number(end(order)?.line ?? 0) + step })
      booked += Number(row.amount)
      yield
    }
  }

  function* adoptTable(table: StandingTable, parts: Iterable<TablePart>): SlicedWork {
    const merge = yield* standingMerge(store, account, table, writes)
    const logged: Row[] = []
    const isLog = table.name === 'credit_entry' || table.name === 'star_entry'
    for (const part of parts) {
      // Gifts are counted part by part, without a pause, so that one given here meanwhile isn't taken for an adopted one
      const before = table.name === 'gift' ? money.gifted(account) : undefined
      for (const theirs of rowsIn(part, table.carried)) {
        const missing = merge(theirs)
        if (missing && isLog) logged.push(missing)
        else if (missing && !withdrawn.holds(account, table.name, missing)) writes.insert(table, missing)
        if (!before) yield
      }
      if (before) newGifts = plus(plus(newGifts, money.gifted(account)), before, -1)
      yield
    }
    const lines = isLog ? withOneStarterGift(table, logged) : []
    if (table.name === 'credit_entry') return yield* addLedgerLines(table, lines)
    for (const line of lines) yield void writes.insert(table, line)
  }

  function* adopt({ parts, ...head }: Standing): SlicedWork {
    heads.push(head)
    for (const share of head.shares.filter(isNews)) {
      newShares.set(share.origin, share)
      savedAtOf.set(share.origin, share.savedAt)
    }
    const reader = parts[Symbol.iterator]()
    let next = reader.next()
    function* partsOf(name: string) {
      for (; !next.done && next.value.table === name; next = reader.next()) yield next.value
    }
    while (!next.done) {
      const { table: name } = next.value
      const table = store.use(describedStanding).find((known) => known.name === name)
      if (table) yield* adoptTable(table, partsOf(name))
      else next = reader.next()
    }
  }

  return {
    /** Pass the newest first: one that another device had adopted already then needs no reading. */
    *addRows(standings: Standing[]): SlicedWork {
      for (const standing of standings) if (standing.shares.slice(0, 1).some(isNews)) yield* adopt(standing)
    },
    /** Call it in the restore's last transaction, so that nothing can be spent that a failure would take back. */
    finish(now: number) {
      if (heads.length === 0) return
      for (const { nickname, openedAt } of heads)
        prepared(
          "update account set nickname = iif(nickname = '', ?, nickname), created_at = min(created_at, ?) where id = ?",
        ).run(nickname, openedAt, account)
      store.use(checkins).joinStreaks(account)
      const change = money.adopt(account, [...newShares.values()], newGifts)
      store.use(credits).noteCorrection(account, change - booked, '云备份合并', now)
    },
  }
}
