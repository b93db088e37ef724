import { onScopeDispose } from 'vue'
import { showToast } from './notices.ts'

/** Backups and imports take their time. A result that comes once its page has been left is told over the next one. */
export function useLateNotice() {
  let isLeft = false
  onScopeDispose(() => {
    isLeft = true
  })
  return (text: string) => {
    if (isLeft) showToast(text, text.startsWith('❌') ? 'error' : 'info')
  }
}
