import { fieldsOf, listOf, optionalText, recordOf, textOf } from '../fields.ts'

export const SHORTEST_BACKUP_PASSWORD = 6

/** The keys of the device's storage that belong to the account, each with its stored text. */
export type BackupSnapshot = Record<string, string>

/** In a snapshot: which device it is from, and the list of other devices' snapshots. */
export const DEVICE_KEY = 'rerev_backup_device'
export const OTHERS_KEY = 'rerev_backup_others'

/** The other devices' snapshots that came with one; none if they can't be read. */
export function otherSnapshots(snapshot: unknown): BackupSnapshot[] {
  try {
    return listOf(JSON.parse(textOf(recordOf(snapshot)[OTHERS_KEY])), fieldsOf) as BackupSnapshot[]
  } catch {
    return []
  }
}

export interface BackupPlan {
  plan: 'free' | 'member'
  member_until: string | null
  next_manual_date: string | null
  last_auto_date: string | null
  auto_due: boolean
  manual_allowed: boolean
}

export function backupPlanOf(reply: unknown): BackupPlan {
  const fields = recordOf(reply)
  return {
    plan: fields.plan === 'member' ? 'member' : 'free',
    member_until: optionalText(fields.member_until) ?? null,
    next_manual_date: optionalText(fields.next_manual_date) ?? null,
    last_auto_date: optionalText(fields.last_auto_date) ?? null,
    auto_due: Boolean(fields.auto_due),
    manual_allowed: fields.manual_allowed !== false,
  }
}

export interface CloudBackup {
  /** As 20260307. */
  date: string
  key: string
}

export interface CloudList {
  success: boolean
  error: string
  /** The newest first. */
  items: CloudBackup[]
  hasBackup: boolean
}

export function cloudListOf(reply: unknown): CloudList {
  const { success, error, items, latest } = recordOf(reply)
  const all = listOf(items, (item) => ({
    date: textOf(recordOf(item).date),
    key: textOf(recordOf(item).key),
  }))
  return {
    success: Boolean(success),
    error: textOf(error),
    items: success ? all : [],
    hasBackup: all.length > 0 || Boolean(latest),
  }
}
