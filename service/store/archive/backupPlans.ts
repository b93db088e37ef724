/*
 * Reads and writes an account's backup plan, along with the day last noted as saved and the
 * devices saved on it. Reads fall back to `noPlan` when the account has no row, and `noteSaved`
 * writes through `change`.
 */
import type { Store } from '../store.ts'

interface StoredPlan {
  is_member: number
  saved_day: string | null
  pending_recovery_key: string | null
  saved_devices: string
}

const noPlan: StoredPlan = { is_member: 0, saved_day: null, pending_recovery_key: null, saved_devices: '' }

export function backupPlans({ db }: Store) {
  const find = db.prepare('select * from backup_plan where account_id = ?')
  const write = db.prepare('insert or replace into backup_plan values (?, ?, ?, ?, ?)')
  const of = (account: number) => (find.get(account) as StoredPlan | undefined) ?? noPlan

  // The statement replaces the whole row, so the stored values are read first; without them a
  // partial change would lose the other columns.
  function change(account: number, changes: Partial<StoredPlan>) {
    const { is_member, saved_day, pending_recovery_key, saved_devices } = { ...of(account), ...changes }
    write.run(account, is_member, saved_day, pending_recovery_key, saved_devices)
  }

  // The list belongs to `saved_day` alone, so the first `noteSaved` of another day starts afresh.
  function savedOn(account: number, day: string) {
    const { saved_day, saved_devices } = of(account)
    return saved_day === day ? saved_devices.split(' ') : []
  }

  return {
    of,
    change,
    /** Whether a device has been backed up on that day. Without its name: whether any has. */
    isSaved: (account: number, day: string, device = '') =>
      device ? savedOn(account, day).includes(device) : of(account).saved_day === day,
    noteSaved(account: number, day: string, device: string) {
      const devices = new Set([...savedOn(account, day), device])
      change(account, { saved_day: day, saved_devices: [...devices].join(' ') })
    },
  }
}
