import { randomBytes } from 'node:crypto'
import { secrets } from '../../secrets.ts'
import type { Store } from '../../store.ts'
import { ORIGIN_SECRET, originOf } from '../parts.ts'
import { balances } from './balances.ts'

interface Branch {
  id: string
  saved_at: number
  standing: string
}

/**
 * A data folder can be copied, and the copy be put back later. What was bought and spent in the meantime must then come
 * from a backup, though both have the same origin. So the share that a device adds to the balances is cut into branches,
 * one for each start of the service: whatever a folder doesn't know happened elsewhere.
 */
export function branches(store: Store) {
  const { db } = store
  const find = db.prepare('select id, saved_at, standing from balance_branch where account_id = ?')
  const write = db.prepare('insert or replace into balance_branch values (?, ?, ?, ?)')
  const everyAccount = db.prepare('select id from account')
  const openedAt = db.prepare('select created_at from account where id = ?')
  const lastChange = db.prepare(`
    select max(coalesce((select max(created_at) from credit_entry where account_id = ?1), 0),
      coalesce((select max(created_at) from star_entry where account_id = ?1), 0)) as at`)

  const of = (account: number) => find.get(account) as unknown as Branch
  /** For the branch from before there were any. Without a backup so far, every copy of the folder must call it the same. */
  const olderName = (account: number) =>
    store.use(secrets).find(ORIGIN_SECRET)
      ? originOf(store, account)
      : `opened ${openedAt.get(account)?.created_at}`
  const change = (account: number, changes: Partial<Branch>) => {
    const { id, saved_at, standing } = { ...of(account), ...changes }
    write.run(account, id, saved_at, standing)
  }

  return {
    of,
    change,
    /** At the start of the service. */
    beginAll: () =>
      store.transaction(() => {
        for (const row of everyAccount.all()) {
          const account = Number(row.id)
          const { id, saved_at } = of(account)
          // Later than the backups that hold a part of it
          const endedAt = Math.max(saved_at + 1, Number(lastChange.get(account)?.at))
          store.use(balances).closeShare(account, id || olderName(account), endedAt, saved_at > 0)
          change(account, { id: randomBytes(8).toString('hex'), saved_at: 0 })
        }
      }),
  }
}
