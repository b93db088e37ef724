import { toasts } from '../notices/notices.ts'
import { closePage } from './liveTab.ts'

/** Such as that a part of the backup had no room on the device. */
const READING_ERROR_MS = 3000

/**
 * Reloads after the user could read the notice. Open chats and screens still hold what was stored before a restore or a
 * reset, and would write it back.
 */
export function reloadAfter(ms: number) {
  closePage()
  const { documentElement: page } = document
  page.inert = true // What is typed or sent from now on would be lost
  const hasError = toasts.value.some(({ kind }) => kind === 'error')
  setTimeout(
    () => {
      page.inert = false
      closePage(true, '数据已更新')
      location.reload()
    },
    hasError ? READING_ERROR_MS : ms,
  )
}
