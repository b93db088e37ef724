import type { BackupSnapshot } from '../../../contract/backup.ts'
import { fieldsOf } from '../../../contract/fields.ts'
import { type DeviceKey, deviceStorage } from '../../kit/storage.ts'
import { holdsDefault } from '../../kit/storedDefaults.ts'
import { storedRecordOf, storedRecords } from '../storedKeys/storedRecords.ts'

/** The keys that a backup holds, but for those that are put together. */
export const backupAllowList = Object.keys(storedRecords).filter(
  (key) => storedRecords[key]?.unites && !key.endsWith('*'),
)

const isAllowed = (key: string): key is DeviceKey => storedRecordOf(key)?.unites !== undefined

const emptyTexts = ['', '[]', '{}', 'null']

export function exportLocalSettings(): BackupSnapshot {
  const snapshot: BackupSnapshot = {}
  // The listed keys are read even when the storage can't be walked
  for (const key of new Set([...deviceStorage.keys().filter(isAllowed), ...backupAllowList])) {
    const text = deviceStorage.text(key)
    if (text !== undefined) snapshot[key] = text
  }
  return snapshot
}

/** Gives the number of keys written. Without `overwrite`, local values win. */
export function importLocalSettings(snapshot: unknown, { overwrite = false } = {}): number {
  let written = 0
  for (const [key, value] of Object.entries(fieldsOf(snapshot) ?? {})) {
    if (!isAllowed(key)) continue
    const isFree =
      holdsDefault(key) ||
      (storedRecordOf(key)?.unites === 'deviceUnlessEmpty' &&
        emptyTexts.includes(deviceStorage.text(key) ?? ''))
    const text = typeof value === 'string' ? value : JSON.stringify(value)
    if ((overwrite || isFree) && deviceStorage.setText(key, text)) written++
  }
  return written
}
