import type { Store } from '../store.ts'

interface StoredPlan {
  is_member: number
  saved_day: string | null
  pending_recovery_key: string | null
}

const noPlan: StoredPlan = { is_member: 0, saved_day: null, pending_recovery_key: null }

export function backupPlans({ db }: Store) {
  const find = db.prepare('select * from backup_plan where account_id = ?')
  const write = db.prepare('insert or replace into backup_plan values (?, ?, ?, ?)')
  const of = (account: number) => (find.get(account) as StoredPlan | undefined) ?? noPlan
  return {
    of,
    change(account: number, changes: Partial<StoredPlan>) {
      const plan = { ...of(account), ...changes }
      write.run(account, plan.is_member, plan.saved_day, plan.pending_recovery_key)
    },
  }
}
