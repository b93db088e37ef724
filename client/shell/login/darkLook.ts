import { onScopeDispose } from 'vue'
import { deviceStorage } from '../../kit/storage.ts'

/** Darkens the login page, and the layers it opens, for a user who chose the dark look. Read once, when it opens. */
export function useStoredDarkLook(): boolean {
  if (deviceStorage.text('mi-rel-dark') !== 'true') return false
  const { dataset } = document.documentElement
  dataset.page = 'dark'
  onScopeDispose(() => {
    dataset.page = 'plain'
  })
  return true
}
