import { type BackupSnapshot, DEVICE_KEY, otherSnapshots } from '../../../contract/account/backup.ts'
import { fieldsOf, idOf, listOf, recordOf } from '../../../contract/fields.ts'
import { type DeviceKey, deviceStorage } from '../../kit/storage.ts'
import { holdsDefault } from '../../kit/storedDefaults.ts'
import { showToast } from '../notices/notices.ts'
import { storedRecordOf, storedRecords } from '../storedKeys/storedRecords.ts'
import { united } from './uniting.ts'

/** The keys that a backup holds, but for those that are put together. */
const backupAllowList = Object.keys(storedRecords).filter(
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

/** The text to write for a key of the backup; undefined when the device's stays. */
function textFor(key: string, backedUp: string, overwrite: boolean, isOwn: boolean) {
  const here = deviceStorage.text(key)
  const uniting = storedRecordOf(key)?.unites ?? 'device'
  if (overwrite) return backedUp
  // Screens write these as soon as they open, so an empty one doesn't mean that the user emptied it
  const isEmpty = uniting !== 'device' && uniting !== 'widget' && emptyTexts.includes(here ?? '')
  if (isEmpty && uniting === 'groups' && isOwn) return united(uniting, '[]', backedUp, isOwn) ?? backedUp
  return isEmpty || here === undefined || holdsDefault(key)
    ? backedUp
    : united(uniting, here, backedUp, isOwn)
}

const isOfWidget = (key: string) => storedRecordOf(key)?.unites === 'widget'

function isOnDesk(key: string) {
  const { blocks } = recordOf(deviceStorage.json('rerev_launcher_v1'))
  return listOf(blocks, fieldsOf).some(({ id }) => key.endsWith(`_${idOf(id)}`))
}

/** Gives the number of keys written. Without `overwrite`, nothing that the device holds is lost. */
export function importLocalSettings(snapshot: unknown, { overwrite = false } = {}): number {
  let written = 0
  let isFull = false
  const device = deviceStorage.text(DEVICE_KEY)
  const isOwn = device !== undefined && recordOf(snapshot)[DEVICE_KEY] === device
  // The desk comes before what its widgets show
  const entries = Object.entries(fieldsOf(snapshot) ?? {}).sort(
    ([one], [other]) => Number(isOfWidget(one)) - Number(isOfWidget(other)),
  )
  for (const [key, value] of entries) {
    if (!isAllowed(key) || (isOfWidget(key) && !isOnDesk(key))) continue
    const text = textFor(key, typeof value === 'string' ? value : JSON.stringify(value), overwrite, isOwn)
    if (text === undefined) continue
    if (deviceStorage.setText(key, text)) written++
    else isFull = true
  }
  for (const other of otherSnapshots(snapshot)) written += importLocalSettings(other)
  if (isFull) showToast('本机存储空间不足，备份中的部分内容没有恢复', 'error')
  return written
}
