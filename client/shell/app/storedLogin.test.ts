/*
 * Fills the storage with stamped login records, runs `findStoredLogin` on them and compares both
 * its answer and what it leaves behind. The table covers the choice between the two stored tokens,
 * their age, their expiry and the name that goes with them. The last test covers a login that is
 * still pending.
 */
import { expect, test, vi } from 'vitest'
import { type DeviceKey, deviceStorage } from '../../kit/storage.ts'
import { tokenWith } from '../testLogin.ts'
import { findStoredLogin, markLoginPending } from './storedLogin.ts'

const day = 24 * 3600_000
const now = Date.now()
const [own, server, later] = [1, 2, 3].map((user_id) => tokenWith({ user_id }))
/**
 * `exp` counts in seconds; rounding down puts it at or before `now`.
 */
const expired = tokenWith({ user_id: 4, exp: Math.floor(now / 1000) })

interface Case {
  what: string
  /** Key, value and age in days. */
  stored: [key: DeviceKey, data: unknown, age: number][]
  /**
   * An object for a login, 'expired' or undefined otherwise.
   */
  found: unknown
  /** What lies there afterwards. */
  left?: Record<string, unknown>
}

// A login lives 720 hours, which is 30 days: an age of 31 is too old, 1 or 2 is young. On equal
// stamps `zq_token` wins, and since two different tokens met, the stored balance goes.
test.each<Case>([
  { what: 'nothing', stored: [], found: undefined },
  {
    what: 'one login, which gets its copy',
    stored: [
      ['zq_token', own, 1],
      ['zq_username', '雨', 1],
    ],
    found: { token: own, name: '雨' },
    left: { zq_server_token: own, zq_server_username: '雨', zq_username: '雨' },
  },
  {
    what: 'an old token beside a young copy',
    stored: [
      ['zq_token', own, 31],
      ['zq_username', '旧', 31],
      ['zq_server_token', server, 2],
      ['zq_server_username', '13800000000', 2],
    ],
    found: { token: server, name: '13800000000' },
    left: { zq_token: server },
  },
  {
    what: 'only old tokens, which are not made young again',
    stored: [
      ['zq_server_token', server, 31],
      ['zq_server_username', '雨', 1],
    ],
    found: undefined,
    left: { zq_token: undefined },
  },
  {
    what: 'two tokens of the same moment',
    stored: [
      ['zq_token', own, 1],
      ['zq_server_token', server, 1],
      ['zq_username', '雨', 1],
      ['zq_credits_balance', 9, 0],
    ],
    found: { token: own, name: '雨' },
    left: { zq_server_token: own, zq_credits_balance: undefined },
  },
  {
    what: 'a valid newer token beside one that has run out, and a name only there',
    stored: [
      ['zq_token', expired, 2],
      ['zq_username', '雨', 2],
      ['zq_server_token', later, 1],
    ],
    found: { token: later, name: '雨' },
    left: { zq_token: later, zq_username: '雨' },
  },
  { what: 'a token without a name', stored: [['zq_token', own, 1]], found: undefined },
  {
    what: 'a token that has run out',
    stored: [
      ['zq_token', expired, 1],
      ['zq_username', '雨', 1],
    ],
    found: 'expired',
  },
])('a start finds $what', ({ stored, found, left = {} }) => {
  // Holds the clock at the moment from which the ages and the expiry are reckoned.
  vi.spyOn(Date, 'now').mockReturnValue(now)
  for (const [key, data, age] of stored) deviceStorage.setStamped(key, data, now - age * day)
  const login = findStoredLogin()
  // No case stores a picture, so each login found has an empty `avatarUrl`.
  expect(login).toEqual(typeof found === 'object' ? { avatarUrl: '', ...found } : found)
  // Read without an age limit, so an expected undefined means that the record is gone or was never
  // written, not merely old.
  for (const [key, data] of Object.entries(left)) expect(deviceStorage.stamped(key)?.data).toBe(data)
})

// Token and name alone would make a valid login here, so only the pending mark can turn the answer
// into undefined.
test('a login that still lacks its password opens nothing', () => {
  deviceStorage.setStamped('zq_token', own)
  deviceStorage.setStamped('zq_username', '雨')
  markLoginPending()
  expect(findStoredLogin()).toBe(undefined)
})
