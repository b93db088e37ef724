import { logOut } from '../../shell/app/logOut.ts'
import { askConfirm } from '../../shell/notices/notices.ts'

/** Asks first; a yes ends in a reload at the login page. */
export async function confirmLogout(
  question = '退出后需重新登录才能查看聊天。本机聊天记录、角色和记忆都保留。在这里接入的微信、QQ 会断开。',
) {
  if (await askConfirm(question, { icon: '🚪', title: '退出登录' })) await logOut()
}
