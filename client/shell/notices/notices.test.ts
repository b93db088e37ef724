/*
 * Checks toasts, questions, the picture preview and the chat card watch on fake time. The notices
 * live in module state, so pending timers are run out after each test, and the watch tests load
 * fresh modules. The card states come from a faked service.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { fakeService } from '../../testing/fakeService.ts'
import { getErrors } from '../errorLog.ts'
import {
  askConfirm,
  askText,
  entry,
  openImagePreview,
  previewPicture,
  question,
  showToast,
  toasts,
} from './notices.ts'

beforeEach(() => {
  vi.useFakeTimers()
})
afterEach(() => {
  // Lets toasts that still stand time out, so the next test starts with an empty list.
  vi.runOnlyPendingTimers()
  vi.useRealTimers()
})

const texts = () => toasts.value.map(({ text }) => text)

test('a fourth toast pushes the first out', () => {
  for (const text of ['一', '二', '三', '四']) showToast(text)
  expect(texts()).toEqual(['二', '三', '四'])
})

test('a failure that the user is told of stays in the error log', () => {
  showToast('已保存', 'success')
  showToast('导出失败，请重试', 'error')
  expect(getErrors()).toMatchObject([{ source: 'toast', msg: '导出失败，请重试' }])
})

test('of two equal toasts the older one goes first', () => {
  showToast('已保存')
  const [older] = toasts.value
  vi.advanceTimersByTime(1000)
  showToast('已保存')
  // At 3000 ms the first toast's timer fires, while the second, shown at 1000 ms, has a second
  // left.
  vi.advanceTimersByTime(2000)
  expect(toasts.value).toHaveLength(1)
  expect(toasts.value[0]?.id).not.toBe(older?.id)
  vi.advanceTimersByTime(1000)
  expect(texts()).toEqual([])
})

test('a newer question takes the place of an open one, which counts as refused', async () => {
  const first = askConfirm('删除角色？', { title: '删除' })
  const second = askConfirm('清空聊天？')
  // Settled by the second call, which answers the open question before replacing it.
  await expect(first).resolves.toBe(false)
  expect(question).toMatchObject({ show: true, icon: '❓', title: '确认操作', text: '清空聊天？' })
  question.answer(true)
  await expect(second).resolves.toBe(true)
  expect(question.show).toBe(false)
})

test('typed text comes back as it was typed, a refusal as null', async () => {
  const typed = askText('新名字', { default: ' 苏晚 ' })
  entry.answer(entry.value)
  await expect(typed).resolves.toBe(' 苏晚 ')
  const refused = askText('新名字')
  expect(entry.value).toBe('')
  entry.answer(null)
  await expect(refused).resolves.toBeNull()
})

test('the preview opens pictures only', () => {
  openImagePreview('/api/image/generated/a.png')
  expect(previewPicture.value).toBe('/api/image/generated/a.png')
  // A refused address also closes the picture opened before.
  openImagePreview('javascript:alert(1)')
  expect(previewPicture.value).toBe('')
})

/** Each client watches once, so each test begins with another. */
async function watchAfresh() {
  vi.resetModules()
  // Imported after the reset, so this is the same instance that the watch loads when a card ends.
  const { chatcardNotice } = await import('./chatcard.ts')
  const { watchChatcard } = await import('./chatcardWatch.ts')
  watchChatcard()
  return chatcardNotice
}

test('a chat card that runs out is told once', async () => {
  const answers = [
    { active: true, card_id: 7, hours: 24 },
    { active: false },
    { active: true, card_id: 7, hours: 24 },
    { active: false },
  ]
  fakeService({ '*': () => answers.shift() ?? { active: false } })
  const chatcardNotice = await watchAfresh()
  await vi.advanceTimersByTimeAsync(30_000)
  expect(chatcardNotice).toEqual({
    show: true,
    title: '🎟️ 24小时畅聊卡已用完',
    text: '聊天已恢复扣积分，可去积分商城兑换新卡',
  })
  await vi.advanceTimersByTimeAsync(4000)
  expect(chatcardNotice.show).toBe(false)
  // Now at 91 s: card 7 was active again at 60 s and gone at 90 s. A second notice would still be
  // standing, as it stays for 4 s.
  await vi.advanceTimersByTimeAsync(57_000)
  expect(chatcardNotice.show).toBe(false)
})

test('a card that runs out is told before the next message costs credits, not up to half a minute later', async () => {
  vi.setSystemTime(new Date(2026, 0, 5, 21, 30))
  // Ends half a second past the stated time, so asking exactly at 21:30:10 would still find the
  // card active. The watch asks at 11 s, well before its next round at 30 s.
  const isRunning = () => Date.now() < new Date(2026, 0, 5, 21, 30, 10, 500).getTime()
  fakeService({
    '*': () => ({ active: isRunning(), card_id: 9, hours: 24, usage_end_at: '2026-01-05 21:30:10' }),
  })
  const chatcardNotice = await watchAfresh()
  await vi.advanceTimersByTimeAsync(12_000)
  expect(chatcardNotice.show).toBe(true)
})

test("a login that runs out isn't a card that ran out", async () => {
  const answers = [{ active: true, card_id: 8, hours: 24 }]
  fakeService({ '*': () => answers.shift() ?? { active: false } })
  const chatcardNotice = await watchAfresh()
  // Lets the first answer arrive, so that an active card is known when the login ends.
  await vi.advanceTimersByTimeAsync(0)
  window.dispatchEvent(new CustomEvent('rerev:auth-expired'))
  await vi.advanceTimersByTimeAsync(30_000)
  expect(chatcardNotice.show).toBe(false)
})
