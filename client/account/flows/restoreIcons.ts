import { nextTick } from 'vue'
import type { Router } from 'vue-router'
import { showToast } from '../../shell/notices/notices.ts'

/** Puts deleted app icons back. The question before such a deletion sends the user here. */
export async function restoreIcons(router: Router) {
  // The home screen owns the layout, and offers the function from its first visit on
  if (!window.__restoreDefaultIcons) {
    await router.push('/')
    await nextTick()
  }
  const count = window.__restoreDefaultIcons?.()
  if (count === undefined) showToast('恢复失败，请重试', 'error')
  else if (count === 0) showToast('默认图标都在桌面上')
  else showToast(`已恢复 ${count} 个图标`, 'success')
}
