import { ref } from 'vue'
import { SHORTEST_BACKUP_PASSWORD } from '../../../contract/account/backup.ts'
import { backupClient } from '../../shell/backup/backupClient.ts'
import { readBackupPassword, storeBackupPassword } from '../../shell/backup/backupPassword.ts'
import { askConfirm, askText, showToast } from '../../shell/notices/notices.ts'
import { failureText } from '../../shell/requests/replies.ts'
import type { Prompt, Question, Toast } from '../flows/wording.ts'
import type { CloudBackupFlow } from './useCloudBackup.ts'

export interface BackupPasswordTexts {
  alwaysOn: string
  askNew: Prompt
  askAgain: Prompt
  showRecovery: (code: string) => Question
  enabled: Toast
  /** Gets the service's `error`, which may be empty; undefined when the request failed. */
  enableFailed: (error?: string) => string
  askCurrent: Prompt
  cancelled?: Toast
  /** Where the service gives no reason. */
  changeRefused: string
  changeFailed: (reason: string) => string
  newRecovery: Toast
  stored: Toast
}

const TOO_SHORT = '备份密码至少6位'
const MAYBE_CHANGED = '没有收到回复，新密码可能已经生效，再点一次「保存」就清楚'

/** Without an answer the old password may open no backup any more. */
const changePassword = (old: string, fresh: string) =>
  backupClient.changePassword(old, fresh).catch(() => {
    throw new Error(MAYBE_CHANGED)
  })

/** The encryption switch and the password field. */
export function useBackupPassword(
  { isEncrypted, lacksPassword, recovery }: CloudBackupFlow,
  texts: BackupPasswordTexts,
) {
  const field = ref('')
  const isShown = ref(false)
  const isSaving = ref(false)

  /** Returns the error message, or nothing on success. */
  async function enable() {
    // Trimmed like every other backup password input; otherwise the password typed for a restore could never match
    const password = (await askText(...texts.askNew))?.trim() ?? ''
    if (password.length < SHORTEST_BACKUP_PASSWORD) return TOO_SHORT
    if ((await askText(...texts.askAgain))?.trim() !== password) return '两次输入不一致'
    field.value = password
    const reply = await backupClient.enableEncryption().catch(() => undefined)
    if (!reply?.success) return texts.enableFailed(reply?.error)
    await storeBackupPassword(password)
    lacksPassword.value = false
    recovery.value = reply.recovery
    await askConfirm(...texts.showRecovery(reply.recovery))
    showToast(...texts.enabled)
  }

  async function switchEncryption(isOn?: boolean) {
    if (!isOn) return showToast(texts.alwaysOn)
    isEncrypted.value = true
    const problem = await enable()
    if (!problem) return
    isEncrypted.value = false
    showToast(problem, 'error')
  }

  const askForCurrent = async () => (await askText(...texts.askCurrent))?.trim() || null

  /** Empty when the cloud has no password; null when the user declines to enter it. */
  async function unstoredPassword() {
    const list = await backupClient.list()
    // Without an answer nobody knows whether the new password would open anything
    if (!list.success) throw new Error(list.error)
    if (!list.hasBackup) return ''
    return askForCurrent()
  }

  async function changeTo(fresh: string) {
    const stored = await readBackupPassword()
    let old = stored || (await unstoredPassword())
    // The same password is sent too: another device may have changed it
    let reply = old ? await changePassword(old, fresh) : undefined
    // A service may refuse to change the stored password into itself, which is no failure
    const isKnown = stored === fresh && !reply?.needsPassword
    if (stored && reply?.needsPassword) {
      old = await askForCurrent()
      reply = old ? await changePassword(old, fresh) : undefined
    }
    if (old === null) return texts.cancelled && showToast(...texts.cancelled)
    if (reply) {
      if (!reply.success && !isKnown) return showToast(reply.error || texts.changeRefused, 'error')
      if (reply.recovery && reply.recovery !== recovery.value) {
        recovery.value = reply.recovery
        showToast(...texts.newRecovery)
      }
    }
    await storeBackupPassword(fresh)
    lacksPassword.value = false
    showToast(...texts.stored)
  }

  async function save() {
    const fresh = field.value.trim()
    if (fresh.length < SHORTEST_BACKUP_PASSWORD) return showToast(TOO_SHORT, 'error')
    if (isSaving.value) return
    isSaving.value = true
    try {
      await changeTo(fresh)
    } catch (failure) {
      const reason = failureText(failure, '网络错误')
      showToast(reason === MAYBE_CHANGED ? reason : texts.changeFailed(reason), 'error')
    } finally {
      isSaving.value = false
    }
  }

  return { field, isShown, isSaving, switchEncryption, save }
}
