import { computed, ref, shallowRef } from 'vue'
import { backupPlanOf, type CloudBackup, SHORTEST_BACKUP_PASSWORD } from '../../../contract/account/backup.ts'
import { formatTime } from '../../kit/time.ts'
import { reloadAfter } from '../../shell/app/reloadAfter.ts'
import { type BackupReply, backupClient } from '../../shell/backup/backupClient.ts'
import { readBackupPassword, storeBackupPassword } from '../../shell/backup/backupPassword.ts'
import { importLocalSettings } from '../../shell/backup/snapshot.ts'
import { askConfirm, askText, showToast } from '../../shell/notices/notices.ts'
import { useLateNotice } from '../../shell/notices/useLateNotice.ts'
import { MAYBE_PAID } from '../../shell/requests/openRequests.ts'
import { failureText } from '../../shell/requests/replies.ts'
import type { Prompt, Question, Toast } from '../flows/wording.ts'

interface Outcome {
  message: string
  toast?: Toast
}

export interface CloudBackupTexts {
  askUpgrade: Question
  upgraded: Toast
  /** Gets the service's reason, or that of the failed request. */
  upgradeFailed: (reason: string) => Toast
  askPaidBackup: Question
  packing: string
  askFirstPassword: Prompt
  askPassword: Prompt
  passwordTooShort: string
  saved: (reply: BackupReply) => Outcome
  /** After a backup, when a recovery code is held; `isNew` when this backup brought it. */
  tellRecovery: (code: string, isNew: boolean) => unknown
  askRestore: Question
  noBackup: string
  askRestorePassword: (text: string) => Prompt
  restored: (reply: BackupReply, settings: number, isRefreshed: boolean) => Outcome
}

const RELOAD_AFTER_MS = 800

/** 20260105 as 01-05. */
const shortDate = (date: string) => date.replace(/^\d{4}(\d\d)(\d\d)$/, '$1-$2')

/** Its key begins with the day and the moment: 20260105-001767619800000-9c1e. Empty for a key of another form. */
const timeOf = (key: string) => formatTime(Number(/^\d{8}-(\d{15})-/.exec(key)?.[1]), 'HH:mm:ss')

/** Without https the browser forgets the password at each reload, and the daily backup stops there. */
const hintOverHttp = () =>
  window.isSecureContext === false
    ? '\n\n⚠️ 当前页面不是 https：备份密码刷新后就会丢失，每日自动备份不会运行。请先改用 https 地址。'
    : ''

/** The plan, the list of backups, and buying, backing up and restoring. */
export function useCloudBackup(texts: CloudBackupTexts) {
  const plan = ref(backupPlanOf({}))
  const isMember = computed(() => plan.value.plan === 'member')
  const pick = ref<'free' | 'member'>('free')
  const isBusy = ref(false)
  const isUpgrading = ref(false)
  const message = ref('')
  const tellLate = useLateNotice()
  const isEncrypted = ref(false)
  /** The daily backup waits until this device has the password. */
  const lacksPassword = ref(false)
  const recovery = ref('')
  const snapshots = shallowRef<CloudBackup[]>([])
  /** The `value` of one of `snapshotChoices`; empty for the newest. */
  const chosen = ref('')

  // A date names the day's newest backup. The others go by their keys
  const snapshotChoices = computed(() => [
    { value: '', label: '最新', date: '', key: '' },
    ...snapshots.value.map((backup, _, all) => {
      const { date, key } = backup
      const ofDay = all.filter((other) => other.date === date)
      const place = ofDay.indexOf(backup)
      const time = ofDay.length > 1 ? ` ${timeOf(key) || `(${ofDay.length - place})`}` : ''
      return { value: place > 0 ? key : date, label: shortDate(date) + time, date, key: place > 0 ? key : '' }
    }),
  ])

  async function loadPlan() {
    plan.value = await backupClient.plan().catch(() => plan.value)
    lacksPassword.value = !(await readBackupPassword())
  }

  async function loadEncryption() {
    const settings = await backupClient.encryption().catch(() => undefined)
    if (!settings) return
    isEncrypted.value = settings.isEnabled
    recovery.value = settings.recovery
  }

  async function loadSnapshots() {
    const list = await backupClient.list().catch(() => undefined)
    snapshots.value = list?.items.filter(({ date }) => date) ?? []
    if (!snapshotChoices.value.some(({ value }) => value === chosen.value)) chosen.value = ''
  }

  function tell(outcome: Outcome) {
    message.value = outcome.message
    if (outcome.toast) showToast(...outcome.toast)
    else tellLate(outcome.message)
  }

  async function upgrade() {
    const [question, options] = texts.askUpgrade
    if (isUpgrading.value || !(await askConfirm(question + hintOverHttp(), options))) return
    isUpgrading.value = true
    try {
      const { success, error } = await backupClient.upgrade()
      if (success) await loadPlan()
      showToast(...(success ? texts.upgraded : texts.upgradeFailed(error || '开通失败')))
    } catch (failure) {
      await loadPlan() // Only the answer may have got lost
      const failed = `开通失败：${failureText(failure, '网络错误')}，${MAYBE_PAID}`
      showToast(...(isMember.value ? texts.upgraded : texts.upgradeFailed(failed)))
    } finally {
      isUpgrading.value = false
    }
    // The daily backup uses the password that this device keeps, and without one would never begin
    if (isMember.value && !(await readBackupPassword())) await backUp()
  }

  async function whileBusy(progress: string, failed: string, work: () => Promise<void>) {
    isBusy.value = true
    message.value = progress
    try {
      await work()
    } catch (failure) {
      tell({ message: `❌ ${failed}：${failureText(failure, '网络错误')}` })
    } finally {
      isBusy.value = false
    }
  }

  /** Gives the message instead of a reply when the user enters no usable password. */
  async function saveWithTypedPassword(isFirst: boolean): Promise<BackupReply | string> {
    const typed = await askText(...(isFirst ? texts.askFirstPassword : texts.askPassword))
    if (!typed) return '已取消备份'
    const password = typed.trim()
    if (isFirst && password.length < SHORTEST_BACKUP_PASSWORD) return texts.passwordTooShort
    // Should this fail, the service issues the recovery code with the backup
    const enabled = isFirst ? await backupClient.enableEncryption().catch(() => undefined) : undefined
    if (enabled?.recovery) recovery.value = enabled.recovery
    // An issued recovery code stays valid even if the backup then fails, so it must be shown
    if (enabled?.success) isEncrypted.value = true
    const reply = await backupClient.save(password)
    if (!reply.success) return reply
    await storeBackupPassword(password)
    isEncrypted.value = true
    return reply
  }

  async function saveBackup() {
    const first = await backupClient.save(await readBackupPassword())
    return first.needsPassword ? saveWithTypedPassword(first.isFirst) : first
  }

  async function loadIssuedCode() {
    const issuedCode = recovery.value
    await Promise.all([loadPlan(), loadEncryption()])
    recovery.value ||= issuedCode
  }

  /** Only the answer may have got lost: the backup is then there, paid and locked. */
  async function showLostBackup(knownCode: string) {
    await Promise.all([loadSnapshots(), loadIssuedCode()])
    if (recovery.value !== knownCode) texts.tellRecovery(recovery.value, true)
  }

  async function backUp() {
    if (isBusy.value || !(isMember.value || (await askConfirm(...texts.askPaidBackup)))) return
    await whileBusy(texts.packing, '备份失败', async () => {
      const knownCode = recovery.value
      const reply = await saveBackup().catch((failure) => {
        void showLostBackup(knownCode)
        const reason = failureText(failure, '网络错误')
        throw new Error(isMember.value ? reason : `${reason}，${MAYBE_PAID}`)
      })
      if (typeof reply === 'string') return tell({ message: reply })
      if (!reply.success) {
        if (reply.nextManualDate) plan.value.next_manual_date = reply.nextManualDate
        return tell({ message: `❌ ${reply.error || '备份失败'}` })
      }
      tell(texts.saved(reply))
      void loadSnapshots()
      await loadIssuedCode()
      if (recovery.value) texts.tellRecovery(recovery.value, recovery.value !== knownCode)
    })
  }

  async function restore() {
    if (isBusy.value || !(await askConfirm(...texts.askRestore))) return
    await whileBusy('正在从云端取回…', '恢复失败', async () => {
      const { success, error, hasBackup } = await backupClient.list()
      // A failed load must not look as if the backups were gone
      if (!hasBackup) return tell({ message: success ? texts.noBackup : `❌ ${error || '恢复失败'}` })
      const backup = snapshotChoices.value.find(({ value }) => value === chosen.value)
      let reply = await backupClient.restore('', backup)
      if (reply.needsPassword) {
        const typed = await askText(
          ...texts.askRestorePassword(reply.error || '该备份已加密，请输入备份密码或恢复码'),
        )
        if (!typed) return tell({ message: '已取消恢复' })
        reply = await backupClient.restore(typed.trim(), backup)
      }
      if (!reply.success) return tell({ message: `❌ ${reply.error || '恢复失败'}` })
      const refreshed = await backupClient.reloadAfterRestore().catch(() => undefined)
      const settings = importLocalSettings(reply.snapshot)
      tell(texts.restored(reply, settings, refreshed?.success ?? false))
      reloadAfter(RELOAD_AFTER_MS)
    })
  }

  return {
    plan,
    isMember,
    pick,
    isBusy,
    isUpgrading,
    message,
    isEncrypted,
    lacksPassword,
    recovery,
    snapshots,
    snapshotChoices,
    chosen,
    load: () => Promise.all([loadPlan(), loadEncryption(), loadSnapshots()]),
    upgrade,
    backUp,
    restore,
    /** The credits plan's one button. */
    takeOffer: () => (pick.value === 'member' ? upgrade() : backUp()),
  }
}

export type CloudBackupFlow = ReturnType<typeof useCloudBackup>
