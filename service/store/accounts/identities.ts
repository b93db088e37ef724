/*
 * Holds one identity check per account and derives from it whether the user is still a minor at a
 * given moment.
 */
import type { Store } from '../store.ts'

interface Identity {
  masked_name: string
  masked_number: string
  /**
   * Null counts as adult: `isMinor` puts 0 in its place, and no present time is below 0.
   */
  adult_at: number | null
  verified_at: number
}

export function identities({ db }: Store) {
  const find = db.prepare('select * from identity where account_id = ?')
  const add = db.prepare('insert into identity values (?, ?, ?, ?, ?) on conflict do nothing')
  const of = (account: number) => find.get(account) as Identity | undefined
  return {
    of,
    /** False without a check. */
    isMinor: (account: number, now: number) => now < (of(account)?.adult_at ?? 0),
    /** False when the account is verified already. */
    add: (account: number, { masked_name, masked_number, adult_at, verified_at }: Identity) =>
      add.run(account, masked_name, masked_number, adult_at, verified_at).changes === 1,
  }
}
