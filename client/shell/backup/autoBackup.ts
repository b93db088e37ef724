/*
 * Asks the service whether a backup is due, saves one with the password kept on this device, and
 * shows the outcome as a toast. Overlapping runs are dropped, and failures add up across runs
 * until a save succeeds.
 */
import { deviceStorage } from '../../kit/storage.ts'
import { recordError } from '../errorLog.ts'
import { showToast } from '../notices/notices.ts'
import { Refusal } from '../requests/replies.ts'
import { backupClient } from './backupClient.ts'
import { readBackupPassword } from './backupPassword.ts'

const SILENT_FAILURES = 2

let isRunning = false
let failures = 0

function warnOnceADay(text: string) {
  // The date is the UTC day and the text isn't part of the key, so a billing warning also silences
  // a failure warning on that day.
  const key = `rerev_autobackup_warn_${new Date().toISOString().slice(0, 10)}` as const
  if (deviceStorage.text(key) !== undefined) return
  deviceStorage.setText(key, '1')
  showToast(text, 'error')
  recordError('backup', text)
}

function countFailure(reason: string) {
  if (++failures > SILENT_FAILURES) warnOnceADay(`⚠️ 今日自动备份失败（${reason}），请到我的→备份与恢复检查`)
}

async function backUpIfDue() {
  const { plan, auto_due } = await backupClient.plan()
  if (plan !== 'member' || !auto_due) return
  const reply = await backupClient.save(await readBackupPassword())
  const { success, billingError, needsPassword, isFirst, error } = reply
  // A missing password isn't counted as a failure, and leaves the count as it was.
  if (needsPassword)
    return showToast(`☁️ 自动备份需要${isFirst ? '设置' : '重新输入'}备份密码（我的 → 备份与恢复）`)
  if (!success) return countFailure(error || '网络或密码问题')
  failures = 0
  if (billingError) warnOnceADay(`☁️ 自动备份已完成，但扣费未完成：${billingError}`)
  else showToast('☁️ 今日数据已自动备份')
}

/** The daily backup of the member plan. */
export async function runAutoBackup() {
  // Checked and set before the first await, so of two calls in a row the second returns at once.
  if (isRunning) return
  isRunning = true
  try {
    await backUpIfDue()
  } catch (failure) {
    // A refused plan means that no backup is due
    if (!(failure instanceof Refusal)) countFailure('网络异常')
  } finally {
    isRunning = false
  }
}
