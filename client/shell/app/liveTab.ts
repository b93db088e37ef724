// Only the newest tab of a browser works: two would overwrite each other's records, here and in the service.
import { newId } from '../../kit/ids.ts'
import { deviceStorage, tabStorage } from '../../kit/storage.ts'
import { showToast, toasts } from '../notices/notices.ts'

const NEWEST = 'rerev_live_tab'
const REPLACED = 'rerev_tab_replaced'

/** What the newest tab's mark said when this one had left its own. */
let own: string | undefined
let isClosed = false
/** Told to whoever refuses the reload, as the browser allows for the sake of unsaved text. */
let reason = ''

/** Whether a newer tab has taken over from this one. Outlives a reload. */
export const isReplaced = () => tabStorage.text(REPLACED) !== undefined

/** A closed page changes nothing any more, neither here nor in the service. A reload must follow. */
export function closePage(closed = true, why = '') {
  isClosed = closed
  reason = why
}

function tellClosed() {
  const why = isReplaced() ? '已在新的页面中打开' : reason
  const text = `${why}，这里不能再保存。请先复制写好的内容，再刷新。`
  // Not as an error: the log of errors would be written, and so ask again
  if (why && !toasts.value.some((toast) => toast.text === text)) showToast(text)
}

/** Asked before each change and each request, since a tab in the back may hear late of a newer one. */
export function isLive(): boolean {
  if (isClosed) {
    tellClosed()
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
