/*
 * Checks how replies of differing shapes are judged as done or refused, and which words a failure
 * shows the user.
 */
import { expect, test } from 'vitest'
import { failureText, judgeReply } from './replies.ts'

// With no flag present, `error` alone decides: the array passes, the record that needs 5 more
// doesn't. Non-objects get the fallback.
test.each([
  [{ success: true }, { done: true }],
  [
    { success: false, error: '验证码错误' },
    { done: false, text: '验证码错误' },
  ],
  [{ status: 'ok' }, { done: true }],
  [
    { status: 'error', message: '忙' },
    { done: false, text: '忙' },
  ],
  [{ ok: false }, { done: false, text: '失败' }],
  [{ code: 200, songs: [] }, { done: true }],
  [{ code: 500 }, { done: false, text: '失败' }],
  [[{ slug: 'ann' }], { done: true }],
  [
    { error: '积分不足', need: 5 },
    { done: false, text: '积分不足' },
  ],
  [null, { done: false, text: '失败' }],
  ['<html>', { done: false, text: '失败' }],
])('%j', (reply, expected) => {
  expect(judgeReply(reply, '失败')).toEqual(expected)
})

// Only messages with Chinese characters pass through; the platform's English one gives way to the
// fallback.
test.each([
  [new DOMException('signal is aborted', 'AbortError'), '请求超时，请检查网络'],
  [new TypeError('Failed to fetch'), '保存失败'],
  [new Error('积分不足'), '积分不足'],
  [undefined, '保存失败'],
])('%s becomes "%s"', (failure, expected) => {
  expect(failureText(failure, '保存失败')).toBe(expected)
})
