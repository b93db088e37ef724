import { backupPlanOf, cloudListOf, DEVICE_KEY } from '../../../contract/account/backup.ts'
import { numberOf, recordOf, textOf } from '../../../contract/fields.ts'
import { newKey } from '../../kit/ids.ts'
import { deviceStorage } from '../../kit/storage.ts'
import { at, checked, json, slow } from '../requests/requestTable.ts'
import { takeRestoredBlocks } from '../stores/blockedCharacters.ts'
import { storeBackupPassword } from './backupPassword.ts'
import { exportLocalSettings } from './snapshot.ts'

function backupReplyOf(reply: unknown) {
  const fields = recordOf(reply)
  const success = Boolean(fields.success)
  return {
    success,
    needsPassword: !success && Boolean(fields.need_password),
    isFirst: Boolean(fields.first_time),
    error: textOf(fields.error),
    billingError: textOf(fields.billing_error),
    deducted: numberOf(fields.deducted),
    nextManualDate: textOf(fields.next_manual_date),
    recovery: textOf(fields.recovery ?? fields.new_recovery),
    snapshot: fields.localstorage,
    restored: numberOf(fields.restored),
    merged: numberOf(fields.merged),
    kept: numberOf(fields.kept),
  }
}

/** The answer to any write of the family; each fills its own fields. */
export type BackupReply = ReturnType<typeof backupReplyOf>

/** What is backed up or restored isn't in the body. The service itself sees to it that nothing is paid twice. */
const write = json((path: string, body?: object) => ['sets', 'POST', `/api/backup/${path}`, body], slow)
const post = async (path: string, body?: object) => backupReplyOf(await write(path, body))
const list = json(() => ['GET', '/api/backup/cloud-list', undefined, { 'Content-Type': 'application/json' }])

/** Names a backup until it is answered, so that another try after a lost answer or a restart isn't charged again. */
const ATTEMPT_KEY = 'rerev_backup_attempt'

function deviceName() {
  const name = deviceStorage.text(DEVICE_KEY) || newKey('d-')
  deviceStorage.setText(DEVICE_KEY, name)
  return name
}

async function save(password: string) {
  const attempt = deviceStorage.text(ATTEMPT_KEY) || newKey('b-')
  deviceStorage.setText(ATTEMPT_KEY, attempt)
  const localstorage = { ...exportLocalSettings(), [DEVICE_KEY]: deviceName() }
  const reply = await post('cloud-save', { password, localstorage, attempt })
  // Asked for a password, the user goes on with the same backup
  if (!reply.needsPassword) deviceStorage.remove(ATTEMPT_KEY)
  return reply
}

export const backupClient = {
  plan: checked(backupPlanOf, () => ['GET', at`/api/backup/plan?device=${deviceName()}`]),
  encryption: checked(
    (reply) => ({ isEnabled: Boolean(recordOf(reply).enabled), recovery: textOf(recordOf(reply).recovery) }),
    () => ['GET', '/api/backup/encrypt-config'],
  ),
  list: async () => cloudListOf(await list()),
  upgrade: () => post('plan/upgrade', {}),
  enableEncryption: () => post('encrypt-config', { enabled: true }),
  save,
  /** Without date and key: the newest. */
  async restore(password: string, { date, key }: { date?: string; key?: string } = {}) {
    const reply = await write('cloud-restore', { password, date: date || undefined, key: key || undefined })
    takeRestoredBlocks(recordOf(reply).blocked)
    const restored = backupReplyOf(reply)
    if (restored.success && password) await storeBackupPassword(password) // For this device's own daily backup
    return restored
  },
  changePassword: (old: string, fresh: string) => post('change-password', { old, new: fresh }),
  reloadAfterRestore: () => post('reload-after-restore'),
}
