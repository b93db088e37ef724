/*
 * Looks for a cloud backup after a login, asks whether to merge it into this device, and if so
 * fetches it, imports its settings and reloads the page. The result tells the caller whether a
 * backup may follow, so that a device still waiting to be restored isn't saved first.
 */
import type { CloudBackup } from '../../../contract/account/backup.ts'
import { numberOf, recordOf } from '../../../contract/fields.ts'
import { deviceStorage } from '../../kit/storage.ts'
import { DAY_MS } from '../../kit/time.ts'
import { reloadAfter } from '../app/reloadAfter.ts'
import { askConfirm, askText, showToast } from '../notices/notices.ts'
import { failureText } from '../requests/replies.ts'
import { backupClient } from './backupClient.ts'
import { importLocalSettings } from './snapshot.ts'

const QUIET_MS = 7 * DAY_MS
const RELOAD_AFTER_MS = 1500

let isRunning = false

async function restore(backup: CloudBackup) {
  // Tried without a password first; the reply tells whether one is needed.
  let reply = await backupClient.restore('', backup)
  if (reply.needsPassword) {
    const typed = await askText(reply.error || '该备份已加密，请输入备份密码或恢复码', {
      title: '输入备份密码/恢复码',
      password: true,
      placeholder: '备份密码或恢复码',
    })
    // When the entry is cancelled, the first reply stands and ends the restore below.
    if (typed) reply = await backupClient.restore(typed.trim(), backup)
  }
  if (!reply.success) {
    if (reply.error) showToast(reply.error, 'error')
    return
  }
  const written = importLocalSettings(reply.snapshot)
  showToast(`☁️ 已合并恢复${written > 0 ? `（设置 ${written} 项）` : ''}，正在重载…`)
  reloadAfter(RELOAD_AFTER_MS)
}

/**
 * Offers the newest cloud backup to a device that has just logged in. True when the device may be backed up now: there
 * was nothing to restore, or the user declined. After a restore the backup follows the reload.
 */
export async function offerRestore(phone: string): Promise<boolean> {
  if (!phone) return true
  if (isRunning) return false
  const askedKey = `rerev_cloud_restore_prompted_${phone}` as const
  if (Date.now() - numberOf(recordOf(deviceStorage.json(askedKey)).ts) < QUIET_MS) return true

  isRunning = true
  try {
    const { success, items } = await backupClient.list()
    // With an empty list, only a successful answer proves that there is nothing to restore.
    if (!items[0]) return success
    const isWanted = await askConfirm(
      '检测到云端有备份。是否合并到这台设备？\n\n合并规则：聊天记录并集、进度取较新、设置本地优先；不会清空这台设备上的新聊天。',
      { icon: '☁️', title: '发现云端备份' },
    )
    // Written before the restore, so even one that fails isn't offered again for seven days.
    deviceStorage.setJson(askedKey, { ts: Date.now() })
    if (isWanted) await restore(items[0])
    return !isWanted
  } catch (failure) {
    showToast(`☁️ 云端加载失败：${failureText(failure, '网络异常')}，请稍后到我的→备份与恢复重试`, 'error')
    return false
  } finally {
    isRunning = false
  }
}
