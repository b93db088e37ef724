/*
 * Checks how service answers and time stamps become typed values. chatStamp writes local time,
 * which chatTsToMillis reads to the second and parseChatTs only to the minute. Expected moments
 * are built from local date parts too, so they follow the time zone of the machine.
 */
import { expect, test } from 'vitest'
import {
  type ChatTimestamp,
  chatStamp,
  chatTsToMillis,
  parseChatTs,
  skillMessagesOf,
  skillSendReplyOf,
} from './chat.ts'

const evening = new Date(2026, 0, 5, 21, 30, 45)

test('a stamp is local time with microseconds', () => {
  expect(chatStamp(new Date(2026, 0, 5, 21, 30, 45, 7))).toBe('20260105_213045_007000')
})

// Numbers below 1e12 count as epoch seconds and are multiplied by 1000. Digits after the seconds
// are dropped, so "_123000" and "_123" give the same moment.
test.each<[ChatTimestamp | undefined, number]>([
  ['20260105_213045_123000', evening.getTime()],
  ['20260105_213045_123', evening.getTime()],
  ['2026-01-05 21:30:45', evening.getTime()],
  ['2026-01-05T21:30', evening.getTime() - 45_000],
  [evening.getTime(), evening.getTime()],
  [evening.getTime() / 1000, evening.getTime()],
  [String(evening.getTime()), evening.getTime()],
  ['soon', 0],
  [undefined, 0],
])('%s is a moment', (ts, millis) => {
  expect(chatTsToMillis(ts)).toBe(millis)
})

// The seconds of a stamp are not read, hence 45,000 ms less; a 13-digit number is taken as epoch
// milliseconds and keeps them.
test.each<[ChatTimestamp | undefined, number | undefined]>([
  ['20260105_213045_123000', evening.getTime() - 45_000],
  [evening.getTime(), evening.getTime()],
  ['soon', undefined],
  [undefined, undefined],
])('%s is read to the minute', (ts, millis) => {
  expect(parseChatTs(ts)?.getTime()).toBe(millis)
})

test('a history keeps valid messages and drops those without a role', () => {
  const answer = [
    { role: 'user', content: 'hi', ts: '20260105_213045_123000', images: ['/a.png', 3], duration: '4' },
    { content: 'whose?' },
    null,
  ]
  expect(skillMessagesOf(answer)).toEqual([
    { role: 'user', content: 'hi', ts: '20260105_213045_123000', images: ['/a.png'], duration: 4 },
  ])
  expect(skillMessagesOf({ error: '服务出错了' })).toBeUndefined()
})

test('an intervention is read from its own field or from the answer itself', () => {
  const fields = { level: 'high', banned: true, remaining_seconds: 30, expires_at: 100 }
  const own = skillSendReplyOf({ type: 'safety_intervention', safety: fields })
  const bare = skillSendReplyOf({ type: 'safety_intervention', ...fields })
  // The answer has no ban_duration, so remaining_seconds fills it.
  expect(own.safety).toMatchObject({ level: 'high', banned: true, ban_duration: 30, expires_at: 100 })
  expect(bare.safety).toEqual(own.safety)
})

test('a chat card that ran out may be named by its name alone', () => {
  expect(skillSendReplyOf({ chatcard_just_expired: '日卡' }).chatcard_just_expired).toEqual({
    name: '日卡',
    card_id: 0,
  })
})
