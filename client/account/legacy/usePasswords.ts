/*
 * Binds the shared password change and reset forms to this page's password rules and its own
 * follow-up to a reset. A reply with a login is stored and the page reloads; otherwise the reset
 * form closes, keeping only the phone number, and the returned text is appended to the form's
 * message.
 */
import { type Fields, textOf } from '../../../contract/fields.ts'
import { deviceStorage } from '../../kit/storage.ts'
import { showToast } from '../../shell/notices/notices.ts'
import { takeResetLogin } from '../security/takeResetLogin.ts'
import { usePasswordChange, usePasswordReset } from '../security/usePasswordForms.ts'

function checkPassword(password: string) {
  if (!password) return '请输入新密码'
  if (password.length < 6) return '新密码至少6个字符'
  if (password.length > 16) return '新密码最多16个字符'
  if (!/[a-z]/i.test(password)) return '新密码需要至少一个字母'
  return /\d/.test(password) ? '' : '新密码需要至少一个数字'
}

/** False when the reply brings no login. */
function signIn(reply: Fields, phone: string) {
  if (!takeResetLogin(reply, phone, textOf(reply.username) || phone)) return false
  const refreshToken = textOf(reply.refresh_token)
  // A refresh token of the earlier login must not outlive it, so a reply without one removes it.
  if (refreshToken) deviceStorage.setStamped('zq_refresh', refreshToken)
  else deviceStorage.remove('zq_refresh')
  deviceStorage.setStamped('zq_avatarUrl', '')
  showToast('✅ 密码重置成功，已自动登录', 'success')
  location.reload()
  return true
}

export function usePasswords() {
  const change = usePasswordChange({ checkPassword, refused: '修改失败，请检查原密码' })
  // afterReset reads `reset`, which is assigned by the time a reset can finish.
  const reset = usePasswordReset({ checkPassword, afterReset })

  function afterReset(reply: Fields, phone: string): string {
    if (signIn(reply, phone)) return ''
    reset.isOpen.value = false
    Object.assign(reset.form, { code: '', password: '', repeated: '' })
    change.form.old = ''
    return reply.auto_login_error ? `（自动登录验证失败: ${textOf(reply.auto_login_error)}）` : ''
  }

  return { change, reset }
}
