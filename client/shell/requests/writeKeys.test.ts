/*
 * Sends writes through `send.ts` to a fake service and compares the `Idempotency-Key` headers that
 * arrive. Equal keys mean that two tries count as one write. The list of unanswered writes lives
 * in the module and outlasts a single test, so what an earlier test leaves there can matter to a
 * later one.
 */
import { expect, test, vi } from 'vitest'
import { fakeService, offline } from '../../testing/fakeService.ts'
import { buys, onceToday } from './openRequests.ts'
import { askOnce, type RequestSpec, sendOnce } from './send.ts'

/** The keys of these writes, of which the first gets no answer. */
async function keysOf(...writes: RequestSpec[]) {
  const service = fakeService({ '*': offline })
  for (const write of writes) {
    // The lost answer rejects here, after `noteAnswer` has remembered the key; from the next line
    // on everything is answered.
    await sendOnce(write).catch(() => {})
    service.answer({ '*': {} })
  }
  return service.requests.map(({ headers }) => headers.get('Idempotency-Key'))
}

test('a second tap after a lost answer repeats the same write; after an answer it is a new one', async () => {
  // The second write finds the first one's key, and its answer clears the family, so the third
  // gets a new key.
  const keys = await keysOf(...Array(3).fill(['makes', 'POST', '/api/shop/buy', { item: 3 }]))
  expect(keys[0]).toBeTruthy()
  expect(keys[1]).toBe(keys[0])
  expect(keys[2]).not.toBe(keys[0])
})

test('what is made again after anything else of its family was answered is another', async () => {
  const make: RequestSpec = ['makes', 'POST', '/api/shop/buy', { item: 3 }]
  // Both paths give the family `/api/shop`, so the answer to the second write drops the key of the
  // first.
  const [lost, , next] = await keysOf(make, ['sets', 'POST', '/api/shop/empty'], make)
  expect(next).not.toBe(lost)
})

test('on, off and on again are three separate writes, even if the first got no answer', async () => {
  // `sets` doesn't look among the unanswered writes, so even equal ones get a key each.
  const set = (auto_read: boolean): RequestSpec => ['sets', 'POST', '/api/chat/ann/auto-read', { auto_read }]
  expect(new Set(await keysOf(set(true), set(false), set(true))).size).toBe(3)
  expect(new Set(await keysOf(set(true), set(true))).size).toBe(2)
})

test('a purchase is the same one until its answer has come, however late; a daily claim only until midnight', async () => {
  vi.useFakeTimers({ now: new Date('2026-03-01T23:59:00') })
  const service = fakeService({ '*': offline })
  // `askOnce` and not `sendOnce`, because only reading the answer through `answerOf` closes the
  // purchase.
  const buy = () => askOnce(buys('hat'), 'POST', '/api/shop/buy', { item: 3 }).catch(() => {})
  const checkIn = () => askOnce(onceToday('checkin'), 'POST', '/api/checkin').catch(() => {})
  await buy()
  await checkIn()
  vi.setSystemTime(new Date('2026-03-02T00:01:00'))
  service.answer({ '*': {} })
  await buy()
  await checkIn()
  await buy()
  vi.useRealTimers()
  const [lost, yesterdays, again, todays, another] = service.requests.map(({ headers }) =>
    headers.get('Idempotency-Key'),
  )
  expect(again).toBe(lost)
  // Five requests but four keys, since `again` equals `lost`.
  expect(new Set([lost, yesterdays, todays, another]).size).toBe(4)
})
