/*
 * Runs `reloadAfter` on fake timers while an error notice is showing.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { showToast } from '../notices/notices.ts'
import { closePage } from './liveTab.ts'
import { reloadAfter } from './reloadAfter.ts'

test('an error of the restore can be read before the page reloads', () => {
  vi.useFakeTimers()
  // The mocked reload never ends the page, so the closed state would stay in the module.
  onTestFinished(() => closePage(false))
  const reload = vi.spyOn(location, 'reload').mockImplementation(() => {})
  showToast('本机存储空间不足，备份中的部分内容没有恢复', 'error')
  reloadAfter(800)
  // Past the requested 800 ms but short of the 3000 an error gets.
  vi.advanceTimersByTime(2500)
  expect(reload).not.toHaveBeenCalled()
  vi.advanceTimersByTime(1000)
  expect(reload).toHaveBeenCalledOnce()
})
