import { enableAutoUnmount } from '@vue/test-utils'
import { afterEach } from 'vitest'

// Files share one page, so each test leaves it empty.
enableAutoUnmount(afterEach)
afterEach(() => {
  localStorage.clear()
  sessionStorage.clear()
})
