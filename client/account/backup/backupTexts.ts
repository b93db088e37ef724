/*
 * Supplies the wording for `useCloudBackup` and `useBackupPassword`, with prices taken from the
 * contract. Dialogs and toasts are argument lists that the flows spread into `askConfirm`,
 * `askText` and `showToast`; functions stand where the text depends on a reply.
 */
import { backupPrices } from '../../../contract/money/prices.ts'
import { askConfirm } from '../../shell/notices/notices.ts'
import type { Question } from '../flows/wording.ts'
import type { BackupPasswordTexts } from './useBackupPassword.ts'
import type { CloudBackupTexts } from './useCloudBackup.ts'

const showRecovery = (code: string): Question => [
  `已开启加密备份。请截图保存恢复码：\n${code}`,
  { icon: '🔑', title: '保存恢复码' },
]

export const cloudBackupTexts: CloudBackupTexts = {
  askUpgrade: [
    `开通云备份会员版（${backupPrices.member} 积分 · 永久买断）：每日自动备份、不限次数、永久保留。确定开通吗？`,
    { icon: '👑', title: '开通会员版' },
  ],
  upgraded: ['会员版已开通', 'success'],
  // `upgrade` passes a text that can be shown as it is.
  upgradeFailed: (reason) => [reason, 'error'],
  askPaidBackup: [
    `积分版手动备份将消耗 ${backupPrices.manual} 积分（不限次数，永久保留）。确定备份吗？`,
    { icon: '📦', title: '积分版手动备份' },
  ],
  packing: '正在打包并上传…',
  askFirstPassword: [
    '首次云备份请设置备份密码（6-16 位），恢复码只显示一次。',
    { title: '设置备份密码', password: true, maxLength: 16 },
  ],
  askPassword: ['请输入备份密码或恢复码', { title: '输入备份密码', password: true }],
  passwordTooShort: '备份密码至少 6 位',
  // The cost is left out when `deducted` is missing or 0.
  saved: ({ deducted }) => ({
    message: `✅ 备份成功${deducted ? `，消耗 ${deducted} 积分` : ''}`,
    toast: ['已备份到云端', 'success'],
  }),
  // Called after each backup while a code is held, so without `isNew` the dialog would return
  // every time.
  tellRecovery: (code, isNew) => isNew && askConfirm(...showRecovery(code)),
  askRestore: [
    '从云端恢复采用合并方式：聊天记录并集、进度取较新、设置本地优先，不会清空本地较新的聊天。确定恢复吗？',
    { icon: '☁️', title: '合并恢复' },
  ],
  noBackup: '云端暂无备份',
  askRestorePassword: (text) => [text, { title: '输入备份密码', password: true }],
  // Has no toast, so `tell` passes the message to the late notice.
  restored: () => ({ message: '✅ 合并恢复完成，正在重载…' }),
}

export const backupPasswordTexts: BackupPasswordTexts = {
  alwaysOn: '云备份始终加密，不能关闭',
  askNew: [
    '请设置备份密码（6-16位，字母+数字）。\n密码和恢复码都丢失时，云端数据无法找回。',
    { title: '开启加密备份', password: true, placeholder: '设置备份密码', maxLength: 16 },
  ],
  askAgain: [
    '请再次输入刚才的密码确认',
    { title: '确认密码', password: true, placeholder: '再次输入', maxLength: 16 },
  ],
  showRecovery,
  enabled: ['已开启加密备份', 'success'],
  // Covers an empty `error` as well as a failed request.
  enableFailed: (error) => error || '开启失败',
  askCurrent: ['云端已有加密备份，请输入当前密码或恢复码', { title: '验证当前备份', password: true }],
  changeRefused: '改密码失败',
  // The reason is dropped; `save` shows the lost-answer warning without calling this.
  changeFailed: () => '改密码失败',
  newRecovery: ['已生成新恢复码，请截图保存', 'success'],
  stored: ['备份密码已保存（仅存本机）', 'success'],
}
