// What the all-in-one settings page says in the flows that it shares with the account sections.
import { backupPrices } from '../../../contract/money/prices.ts'
import { showToast } from '../../shell/notices/notices.ts'
import type { BackupPasswordTexts } from '../backup/useBackupPassword.ts'
import type { CloudBackupTexts } from '../backup/useCloudBackup.ts'
import type { SupplementReports } from '../flows/useSupplement.ts'
import type { DeletionTexts } from '../security/deleteAccount.ts'

/**
 * Leaves out `isMerged`, so a reply needs the status "ok", and `merged`, so a success isn't
 * announced from here.
 */
export const supplementReports: SupplementReports = {
  refused: (error = '未知错误') => window.alert(`补充失败: ${error}`),
  // Told twice, by an alert and by a toast, whereas a refusal gives the alert alone.
  failed(reason) {
    window.alert(`补充失败: ${reason}`)
    showToast(`补充失败: ${reason}`, 'error')
  },
}

/**
 * Has the same keys as the default texts of `usePaidServices`, since it replaces them as a whole.
 */
export const paidServiceTexts = {
  stopped: '✅ 已关闭',
  stopFailed: '❌ 取消失败，请重试',
  allStopped: '✅ 已全部关闭',
  stopAllFailed: '❌ 关闭失败，请重试',
  swept: (count: number) => `🧹 已清理 ${count} 个`,
  sweepFailed: '❌ 清理失败，请重试',
}

export const deletionTexts: DeletionTexts = {
  question: '注销账号会删除你的账号与云端数据，且不可恢复。确定继续？',
  deleted: '账号已注销，本机数据已清除',
  reloadAfterMs: 900,
  refused: '注销失败：服务器暂未支持，请联系客服',
  unreachable: '注销失败：网络错误，请联系客服',
}

/**
 * Shared by two prompts. Setting the first password adds a limit of 16 characters; entering one
 * later sets none, as a recovery code is accepted there too.
 */
const passwordOrCode = { password: true, placeholder: '备份密码 / 恢复码' }

/**
 * The array entries are argument lists for a dialog or toast: the text first, then its options or
 * kind. Prices come from `backupPrices` in both the long question and its `plainText`, so the two
 * must keep naming the same amount.
 */
export const cloudBackupTexts: CloudBackupTexts = {
  askUpgrade: [
    `开通云备份会员版（${backupPrices.member} 积分 · 永久买断）：每日自动备份、不限次数、永久保留。\n\n当前价格为永久优惠价，后续可能调整。确定开通吗？`,
    { icon: '👑', title: '开通会员版', plainText: `开通云备份会员版（${backupPrices.member}积分永久）？` },
  ],
  upgraded: ['✅ 会员版已开通（永久）'],
  upgradeFailed: (reason) => [`❌ ${reason}`, 'error'],
  askPaidBackup: [
    `积分版手动备份将消耗 ${backupPrices.manual} 积分（不限次数，永久保留）。\n\n确定备份吗？`,
    {
      icon: '📦',
      title: '积分版手动备份',
      plainText: `积分版手动备份将消耗${backupPrices.manual}积分（不限次数），确定？`,
    },
  ],
  packing: '正在打包并上传（聊天/记忆/进度/设置；首次全量，之后只传变化）…',
  askFirstPassword: [
    '首次云备份请设置备份密码（6-16 位）。忘了可以用恢复码找回，恢复码只显示一次。',
    { ...passwordOrCode, title: '设置备份密码', maxLength: 16 },
  ],
  askPassword: ['请输入备份密码或恢复码', { ...passwordOrCode, title: '输入备份密码' }],
  passwordTooShort: '❌ 备份密码至少 6 位',
  // A billing error doesn't undo the backup, so it gives a warning that still reports success.
  // Otherwise a `deducted` of 20 adds "，消耗 20 积分", while 0 or a missing value leaves that part
  // out.
  saved: ({ billingError, deducted }) =>
    billingError
      ? {
          message: `⚠️ 备份成功，但扣费失败：${billingError}；请到积分明细核对`,
          toast: ['⚠️ 备份成功，扣费未完成', 'error'],
        }
      : {
          message: `✅ 备份成功${deducted ? `，消耗 ${deducted} 积分` : ''}，已加密 🔐`,
          toast: ['☁️ 已备份到云端'],
        },
  // Shows its toast itself, unlike the neighbouring entries that return or hold the arguments for
  // one.
  tellRecovery: () => showToast('🔑 恢复码已生成，请到「加密备份」区截图保存'),
  askRestore: [
    '从云端恢复采用「合并」：\n· 聊天记录并集（本地较新的保留）\n· 进度类取较新\n· 设置本地优先\n不会清空你现在的新聊天。确定恢复吗？',
    { icon: '☁️', title: '合并恢复', plainText: '从云端合并恢复（不会清空本地较新的数据），确定？' },
  ],
  noBackup: '❌ 云端暂无备份',
  askRestorePassword: (text) => [
    text,
    { title: '输入备份密码/恢复码', password: true, placeholder: '备份密码或恢复码' },
  ],
  // Counts of 0 drop out of the list. With 3 restored, 0 merged, 1 kept and 2 settings, the
  // message names "恢复 3 个文件，保留本地 1 个，设置 2 项"; with nothing left it says "无变化".
  restored({ restored, merged, kept }, settings, isRefreshed) {
    const parts = [
      restored && `恢复 ${restored} 个文件`,
      merged && `合并 ${merged} 个`,
      kept && `保留本地 ${kept} 个`,
      settings && `设置 ${settings} 项`,
    ].filter(Boolean)
    return {
      message: `✅ 合并恢复完成（${parts.join('，') || '无变化'}）${isRefreshed ? '，缓存已刷新' : ''}，正在重载…`,
      toast: ['☁️ 已从云端合并恢复'],
    }
  },
}

/**
 * Wording for turning on encrypted backup and changing its password. The prompts that set a new
 * password share the limit of 16 characters, so the repeated entry can match the first; the one
 * for the current password has no limit, because it also takes a recovery code.
 */
export const backupPasswordTexts: BackupPasswordTexts = {
  alwaysOn: 'v4 云备份始终加密（端到端），不能关闭；换设备用密码或恢复码恢复',
  askNew: [
    '请设置备份密码（6-16位，字母+数字）。\n\n· 密码只在本机用于加密，我们服务器不会保存\n· 请务必记牢，或保存好稍后展示的恢复码\n· 密码和恢复码都丢失，云端数据将无法找回',
    {
      title: '🔐 开启加密备份',
      password: true,
      placeholder: '设置备份密码',
      hint: '建议使用字母+数字组合，避免用生日等易猜内容',
      maxLength: 16,
    },
  ],
  askAgain: [
    '请再次输入刚才的密码确认',
    { title: '🔐 确认密码', password: true, placeholder: '再次输入', hint: '两次输入需一致', maxLength: 16 },
  ],
  // The code stands in both the message and `plainText`, so either form lets the user save it.
  showRecovery: (code) => [
    `已开启加密备份 🔐\n\n请立即保存以下恢复码（建议截图）：\n${code}\n\n· 密码和恢复码仅你本人知晓，我们服务器不存储\n· 换设备恢复时需输入密码或恢复码\n· 若两者都丢失，云端数据将无法找回（免责说明：本功能加密由你自主保管密钥，请自行妥善保存）`,
    { icon: '🔑', title: '保存好你的恢复码', plainText: `已开启加密备份。恢复码（请截图保存）：${code}` },
  ],
  enabled: ['✅ 已开启加密备份，请保存恢复码'],
  // An empty or missing error gives the short text without a colon.
  enableFailed: (error) => (error ? `❌ 开启失败：${error}` : '❌ 开启失败'),
  askCurrent: [
    '云端已有加密备份。请输入当前备份密码或恢复码（用于把密码更新为你现在设置的这个）',
    { title: '验证当前备份', password: true, placeholder: '当前密码 / 恢复码' },
  ],
  cancelled: ['已取消'],
  changeRefused: '改密码失败（旧密码不对或云端还没备份）',
  changeFailed: (reason) => `改密码失败：${reason}`,
  newRecovery: ['🔑 已生成新恢复码，请截图保存'],
  stored: ['✅ 备份密码已保存（仅存本机）'],
}
