import { disableAutoUnmount, enableAutoUnmount } from '@vue/test-utils'
import { afterEach, vi } from 'vitest'

// Files share one page, so each test leaves it empty, and each file loads our own modules anew with their first state.
vi.resetModules()
disableAutoUnmount() // The previous test file in this worker may have left it on
enableAutoUnmount(afterEach)
afterEach(() => {
  localStorage.clear()
  sessionStorage.clear()
})
