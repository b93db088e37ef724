/*
 * Pins down which rule wins when an event or error fits several, and where the wording of times
 * changes.
 */
import { expect, test } from 'vitest'
import { describeChannelEvent, formatEventTime, lastContactText, lastErrorLine } from './channelTexts.ts'

// In the fifth row the dotted error name goes together with its brackets, then quotes and spare
// spaces, which leaves "bad token". `KeyError(1)` leaves nothing, so the reason speaks.
test.each([
  [{ kind: 'out', reason: 'quota', who: '小林' }, '没回出去（额度不够了）·小林'],
  [{ kind: 'out', ok: true, reason: 'odd' }, '已回复（odd）'],
  [{ kind: 'in', reason: 'quota', who: '小林' }, '收到消息·小林'],
  [{ detail: 'SSL ConnectionResetError(104)' }, '连接被中断，正在重连'],
  [{ detail: `a.b.ValueError ('x', 1)  "bad"  (token)` }, 'bad token'],
  [{ detail: 'KeyError(1)', reason: 'relogin' }, '登录失效，需要重新扫码'],
  [{ detail: '长'.repeat(50) }, '长'.repeat(48)],
  [{ reason: 'odd' }, '通道异常'],
  [{}, '通道状态变了'],
])('the event %j reads "%s"', (fields, text) => {
  const event = { kind: 'state', ok: false, reason: '', who: '', detail: '', ts: 0, ...fields }
  expect(describeChannelEvent(event)).toBe(text)
})

test('raw errors are shortened or put into plain words', () => {
  expect(lastErrorLine('max RETRIES exceeded')).toBe('网络不稳定，通道正在自动重连…')
  expect(lastErrorLine('x'.repeat(130))).toBe(`${'x'.repeat(120)}…`)
})

test.each([
  [59, '刚刚有往来', '09:04'],
  [3599, '59 分钟前', '08:05'],
  [86_399, '23 小时前', '3月6日 09:05'],
  [86_400, '3月6日 09:05', '3月6日 09:05'],
])('%i seconds ago', (age, contact, eventTime) => {
  // Months count from 0, so this is 7 March, 09:05. An age of 86,399 seconds is under a day but
  // falls on 6 March: hence hours in one text and a date in the other.
  const now = new Date(2026, 2, 7, 9, 5).getTime()
  expect([lastContactText(now / 1000 - age, now), formatEventTime(now / 1000 - age, now)]).toEqual([
    contact,
    eventTime,
  ])
})
