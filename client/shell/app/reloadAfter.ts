import { closePage } from './liveTab.ts'

/**
 * Reloads after the user could read the notice. Open chats and screens still hold what was stored before a restore or a
 * reset, and would write it back.
 */
export function reloadAfter(ms: number) {
  closePage()
  const { documentElement: page } = document
  page.inert = true // What is typed or sent from now on would be lost
  setTimeout(() => {
    page.inert = false
    closePage(true, '数据已更新')
    location.reload()
  }, ms)
}
