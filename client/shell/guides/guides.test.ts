/*
 * Covers three parts of the guides: where a bubble is placed, how a page guide waits and finishes,
 * and how the profile form saves. Placement is plain arithmetic, while the other two run against
 * faked replies, a mounted screen and a clock that is moved on by `wait`.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { fakeService, refused } from '../../testing/fakeService.ts'
import { mountComposable, mountScreen } from '../../testing/mountScreen.ts'
import { bubblePlace } from './guidePlaces.ts'
import PageGuide from './PageGuide.vue'
import { useProfileGuide } from './useProfileGuide.ts'

// All rows share a 390 px wide screen: the bubble is 320 wide, and left 300 is held to 390 - 320 -
// 12 = 58. Below starts at 100 + 40 + 16 = 156. Above ends at 700 - 16 = 684, which is 116 from
// the bottom. In the last row neither side has 200 px free, so top is 400 / 2 - 100 = 100.
test.each([
  ['below', { top: 100, height: 40 }, 800, { top: 156 }],
  ['above', { top: 700, height: 40 }, 800, { bottom: 116 }],
  ['in the middle', { top: 150, height: 100 }, 400, { top: 100 }],
])('the bubble stands %s', (_where, element, height, place) => {
  expect(bubblePlace({ left: 300, width: 40, ...element }, { width: 390, height })).toEqual({
    width: 320,
    left: 58,
    ...place,
  })
})

test('a guide waits for an open dialog, skips tips without an element and is then done for all chats', async () => {
  const dialog = Object.assign(document.createElement('div'), { className: 'consent-overlay' })
  onTestFinished(() => dialog.remove())
  const { page, wait } = await mountScreen(PageGuide, { at: '/chat/lin', route: '/chat/:slug' })
  document.body.append(dialog)
  // Longer than the 600 ms start and 16 waits of 500 ms, 8.6 s together. The guide has stopped
  // polling by then, so removing the dialog alone doesn't wake it.
  await wait(10_000)
  dialog.remove()
  await wait(5000)
  expect(page.text()).not.toContain('三点菜单')

  window.dispatchEvent(new Event('rerev:overlay-free'))
  await wait(1200)
  expect(page.text()).toContain('1 / 3')
  // The first search comes after 400 ms. Each of the three tips is then tried six more times, 400
  // ms apart, before it is skipped.
  await wait(400 + 3 * 6 * 400)
  expect(page.find('.page-guide').exists()).toBe(false)
  // The key is built from the first part of the path, so it holds 'chat' and not 'lin'.
  expect(localStorage.getItem('rerev_pg_done_chat')).toBe('1')
})

test('the profile form stays open over a wrong age or a refused save; an empty one only clears the flag', async () => {
  const service = fakeService({
    'GET /api/settings': { first_launch: true, theme: 'dark' },
    'POST /api/settings': { success: true },
    'PUT /api/user/profile': refused(400, { error: '昵称不可用' }),
  })
  const close = vi.fn<() => void>()
  const { state } = await mountComposable(() => useProfileGuide(close))
  // '0' fails the range check before any request; '20' passes it and meets the refused save.
  for (const [age, error] of [
    ['0', '年龄需在 1-120 之间'],
    ['20', '保存失败: 昵称不可用'],
  ]) {
    Object.assign(state.form, { age })
    await state.save()
    expect(state.error.value).toBe(error)
  }
  expect(close).not.toHaveBeenCalled()

  state.form.age = ''
  await state.save()
  // Only the attempt with 20 sent a profile: the wrong age and the empty form sent none.
  expect(service.bodies('PUT /api/user/profile')).toEqual([{ age: 20 }])
  // The settings are written back whole, so the theme has to survive the change of the flag.
  expect(service.bodies('POST /api/settings')).toEqual([{ first_launch: false, theme: 'dark' }])
  expect(close).toHaveBeenCalledOnce()
})

test('a profile form that was left open keeps the name that another device has saved since', async () => {
  const stored = { nickname: '旧名', gender: '' }
  const service = fakeService({
    'GET /api/settings': {},
    'POST /api/settings': { success: true },
    'GET /api/server/profile': () => ({ success: true, profile: stored }),
    'PUT /api/user/profile': { success: true },
    'POST /api/server/profile': { success: true },
  })
  const { state, wait } = await mountComposable(() => useProfileGuide(() => {}))
  await wait(0)
  // The faked reply hands out this same object, so changing it acts as a save from elsewhere
  // between the two reads.
  Object.assign(stored, { nickname: '新名', gender: '女' })
  Object.assign(state.form, { gender: '男', age: '30' })
  await state.save()
  // The untouched name follows the stored one, while the gender chosen in this form wins over the
  // stored '女'.
  expect(service.bodies('PUT /api/user/profile')).toEqual([{ name: '新名', gender: '男', age: 30 }])
})
