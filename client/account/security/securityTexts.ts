/*
 * Supplies the texts, password rules and follow-up of a reset for the shared password and deletion
 * forms.
 */
import type { DeletionTexts } from './deleteAccount.ts'
import { takeResetLogin } from './takeResetLogin.ts'
import type { PasswordChangeTexts, PasswordResetTexts } from './usePasswordForms.ts'

const RELOAD_AFTER_MS = 800

function checkPassword(password: string) {
  if (password.length < 6) return '新密码至少6个字符'
  if (password.length > 16) return '新密码最多16个字符'
  return /[a-z]/i.test(password) && /\d/.test(password) ? '' : '新密码需要字母+数字'
}

export const passwordChangeTexts: PasswordChangeTexts = { checkPassword, refused: '修改失败' }

export const passwordResetTexts: PasswordResetTexts = {
  // An empty result stays empty, while each problem becomes one combined text: 'abc' fails on its
  // length, yet the user reads the whole rule.
  checkPassword: (password) => checkPassword(password) && '新密码需6-16位，包含字母和数字',
  afterReset(reply, phone) {
    takeResetLogin(reply, phone)
    // Reloads even when the reply brought no login; the 800 ms leave the success message time to
    // show.
    setTimeout(() => location.reload(), RELOAD_AFTER_MS)
    return ''
  },
}

export const deletionTexts: DeletionTexts = {
  question: '注销账号会删除账号与云端数据，且不可恢复。确定继续？',
  deleted: '账号已注销',
  reloadAfterMs: RELOAD_AFTER_MS,
  refused: '注销失败，请联系客服',
  unreachable: '注销失败，请联系客服',
}
