/*
 * Remembers the latest sweep of each account as JSON; noting a new one replaces the former, and an
 * account without a row reads as undefined.
 */
import type { ServiceSweep } from '../../../contract/money/paidServices.ts'
import type { Store } from '../store.ts'

export function serviceSweeps({ db }: Store) {
  const find = db.prepare('select record from service_sweep where account_id = ?')
  const write = db.prepare('insert or replace into service_sweep values (?, ?)')
  return {
    last(account: number): ServiceSweep | undefined {
      const row = find.get(account) as { record: string } | undefined
      return row && JSON.parse(row.record)
    },
    note: (account: number, sweep: ServiceSweep) => void write.run(account, JSON.stringify(sweep)),
  }
}
