import { disableAutoUnmount, enableAutoUnmount } from '@vue/test-utils'
import { afterEach, vi } from 'vitest'

// Files share one page, so each test leaves it empty, and each file loads our own modules anew with their first state.
vi.resetModules()
vi.unstubAllGlobals() // Those of the last test before, which modules would find while they load
vi.useRealTimers() // A test that ended early may have left a clock that stands still
disableAutoUnmount() // The previous test file in this worker may have left it on
enableAutoUnmount(afterEach)
afterEach(() => {
  localStorage.clear()
  sessionStorage.clear()
})
