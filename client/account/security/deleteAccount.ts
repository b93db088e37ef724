import { recordOf, textOf } from '../../../contract/fields.ts'
import { tabStorage } from '../../kit/storage.ts'
import { sleep } from '../../kit/time.ts'
import { eraseOwner } from '../../shell/app/changeOwner.ts'
import { closePage } from '../../shell/app/liveTab.ts'
import { askConfirm, showToast } from '../../shell/notices/notices.ts'
import { authHeaders } from '../../shell/requests/loginTokens.ts'
import { raw, slow } from '../../shell/requests/requestTable.ts'
import { askOnce } from '../../shell/requests/send.ts'

export interface DeletionTexts {
  question: string
  deleted: string
  /** How long the `deleted` message shows before the client reloads. */
  reloadAfterMs: number
  /** Where the service gives no reason. */
  refused: string
  unreachable: string
}

const RELOAD_AFTER_WARNING_MS = 2600
const NEXT_LOOK_MS = 3000

type Login = ReturnType<typeof authHeaders>

const send = raw((path: string, login: Login) => ['makes', 'POST', path, { confirm: true }, login], slow)

async function confirmed(path: string, login = authHeaders()) {
  const response = await send(path, login)
  return { isOk: response.ok, reply: recordOf(await response.json().catch(() => undefined)) }
}

/**
 * The answer to the deletion, however long the connection is gone; undefined when the account is still there. A login
 * ends with its account, but its token still names it: only then is the deletion asked for again.
 */
async function lostAnswer(login: Login) {
  showToast('没有收到回复，正在确认账号是否已经注销…')
  for (;;) {
    try {
      const { logged_in } = await askOnce('GET', '/api/server/status', undefined, login)
      if (logged_in === true) return undefined
      if (logged_in === false) return await confirmed('/api/user/delete-account', login)
    } catch {
      // Asked again until the service can be reached
    }
    await sleep(NEXT_LOOK_MS)
  }
}

/** Returns why the service couldn't wipe this device's data; undefined on success. */
async function wipeLocal(firstProblem: string) {
  const { isOk, reply } = await confirmed('/api/user/wipe-local').catch(() => ({
    isOk: false,
    reply: recordOf({}),
  }))
  if (isOk && reply.ok) return undefined
  return textOf(reply.error) || textOf(reply.message) || firstProblem || '请卸载重装或联系客服'
}

async function startAnew() {
  closePage()
  await eraseOwner().catch(() => {}) // Without a database nothing else was stored
  for (const key of tabStorage.keys()) tabStorage.remove(key)
  history.replaceState(null, '', '#/') // Without opening the home screen, which would store things again
  location.reload()
}

export async function deleteAccount(texts: DeletionTexts) {
  const warning = { icon: '⚠️', danger: true }
  if (!(await askConfirm(texts.question, { ...warning, title: '注销账号' }))) return
  if (!(await askConfirm('最后确认：注销后无法登录、无法恢复。', { ...warning, title: '最后确认' }))) return

  const login = authHeaders()
  const answer = await confirmed('/api/user/delete-account', login).catch(() => lostAnswer(login))
  if (!answer) return showToast(texts.unreachable, 'error')
  const { isOk, reply } = answer
  if (!isOk || !(reply.ok || reply.success)) return showToast(textOf(reply.error) || texts.refused, 'error')

  const problem = reply.local_wipe === false ? await wipeLocal(textOf(reply.local_wipe_message)) : undefined
  if (problem) showToast(`账号已注销，但本机数据清除失败：${problem}`, 'error')
  else showToast(texts.deleted, 'success')
  setTimeout(startAnew, problem ? RELOAD_AFTER_WARNING_MS : texts.reloadAfterMs)
}
