/*
 * Checks what is read out of a token, what saving or refreshing one does to device storage, and
 * how addresses are sorted into account endpoints and those below a base address. The storage
 * tests prepare the keys first, because the outcome depends on what was there before.
 */
import { expect, test } from 'vitest'
import { deviceStorage } from '../../kit/storage.ts'
import { fakeService } from '../../testing/fakeService.ts'
import { logIn, tokenWith } from '../testLogin.ts'
import {
  isAuthUrl,
  isTokenExpired,
  readAuthToken,
  refreshAuthToken,
  saveAuthToken,
  tokenUserId,
} from './loginTokens.ts'
import { isBelow } from './serviceAddress.ts'

const inSeconds = (seconds: number) => Math.floor(Date.now() / 1000) + seconds

// An expiry 3 s ahead already counts as expired, since 5 s are held back; 60 s ahead doesn't. A
// missing expiry never expires. The id 0 counts as none, and the non-Latin id comes out whole only
// if the payload is decoded as UTF-8.
test.each([
  { payload: { exp: inSeconds(3), user_id: 42 }, expired: true, id: '42' },
  { payload: { exp: inSeconds(60), user_id: '阿青' }, expired: false, id: '阿青' },
  { payload: { user_id: 0 }, expired: false, id: '' },
  { payload: null, expired: false, id: '' },
])('a token with $payload', ({ payload, expired, id }) => {
  const token = payload ? tokenWith(payload) : 'not a token'
  expect([isTokenExpired(token), tokenUserId(token)]).toEqual([expired, id])
})

test('a token without a user keeps the known user id, and the old balance goes', () => {
  deviceStorage.setText('zq_current_uid', '7')
  deviceStorage.setStamped('zq_credits_balance', 500)
  expect(saveAuthToken(tokenWith({}), '13800000000')).toBe('')
  expect(deviceStorage.text('zq_current_uid')).toBe('7')
  expect(deviceStorage.stamped('zq_server_username')?.data).toBe('13800000000')
  expect(deviceStorage.text('zq_credits_balance')).toBeUndefined()
})

test('who logs out during a refresh stays logged out', async () => {
  logIn()
  fakeService({
    '*': () => {
      // Logs out while the refresh is under way. The answer itself is a success, so it must be the
      // vanished token that keeps the new one from being stored.
      deviceStorage.remove('zq_token')
      return { success: true, token: tokenWith({ user_id: 7 }) }
    },
  })
  expect(await refreshAuthToken()).toBe(false)
  expect(readAuthToken()).toBe('')
})

// The pattern has no end anchor, so "password-hint" matches through "password", while
// "reset-password" doesn't, as "password" has to follow "server/" directly. Case is ignored.
test.each([
  ['/api/server/login', true],
  ['/api/server/password-hint', true],
  ['http://localhost/API/auth/x', true],
  ['/api/server/reset-password', false],
  ['/api/user/profile', false],
])('%s is an account endpoint: %s', (url, expected) => {
  expect(isAuthUrl(url)).toBe(expected)
})

// The base matches with or without its final slash, but only at a segment border and after ".." is
// resolved. In the last row the host is what follows the "@".
test.each([
  ['https://cloud.cn/base', true],
  ['https://cloud.cn/base/x?y', true],
  ['https://cloud.cn/based', false],
  ['https://cloud.cn/base/../x', false],
  ['https://cloud.cn.evil.cn/base', false],
  ['https://cloud.cn@evil.cn/base', false],
])('%s lies below https://cloud.cn/base/: %s', (address, expected) => {
  expect(isBelow(address, 'https://cloud.cn/base/')).toBe(expected)
})
