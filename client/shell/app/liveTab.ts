// Only the newest tab of a browser works: two would overwrite each other's records, here and in the service.
import { newId } from '../../kit/ids.ts'
import { deviceStorage, tabStorage } from '../../kit/storage.ts'
import { showToast, toasts } from '../notices/notices.ts'

const NEWEST = 'rerev_live_tab'
const REPLACED = 'rerev_tab_replaced'

/** What the newest tab's mark said when this one had left its own. */
let own: string | undefined
let isClosed = false

/** Whether a newer tab has taken over from this one. Outlives a reload. */
export const isReplaced = () => tabStorage.text(REPLACED) !== undefined

/** A closed page changes nothing any more, neither here nor in the service. A reload must follow. */
export function closePage(closed = true) {
  isClosed = closed
}

/**
 * Reloads after the user could read the notice. Open chats and screens still hold what was stored before a restore or a
 * reset, and would write it back.
 */
export function reloadAfter(ms: number) {
  closePage()
  setTimeout(() => location.reload(), ms)
}

const CANNOT_SAVE = '已在新的页面中打开，这里不能再保存。请先复制写好的内容，再刷新。'

/** The browser lets its user refuse the reload for the sake of unsaved text. */
function tellReplaced() {
  if (isReplaced() && !toasts.value.some(({ text }) => text === CANNOT_SAVE)) showToast(CANNOT_SAVE, 'error')
}

/** Asked before each change and each request, since a tab in the back may hear late of a newer one. */
export function isLive(): boolean {
  if (isClosed) {
    tellReplaced()
    return false
  }
  const newest = deviceStorage.text(NEWEST)
  if (newest === undefined || newest === own) return true
  closePage()
  tabStorage.setText(REPLACED, '1')
  location.reload() // Ends whatever still runs: streams, sound, timers
  return false
}

/** Makes this tab the live one, unless it was replaced. */
export function startTab() {
  if (isReplaced()) closePage()
  else {
    deviceStorage.setText(NEWEST, newId('t'))
    own = deviceStorage.text(NEWEST)
  }
  deviceStorage.mayChange = isLive
  for (const event of ['storage', 'pageshow']) window.addEventListener(event, isLive)
}

export function takeOver() {
  tabStorage.remove(REPLACED)
  // Somebody else may have logged in since this tab worked
  const { account } = (history.state ?? {}) as { account?: unknown }
  if (account !== deviceStorage.text('zq_current_uid')) {
    for (const key of tabStorage.keys()) tabStorage.remove(key)
  }
  location.reload()
}
