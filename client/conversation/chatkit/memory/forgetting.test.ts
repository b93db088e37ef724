/*
 * Settles mixed requests through `forgotten` and counts the notices left in the shared `toasts`
 * list, which therefore starts empty for each case.
 */
import { beforeEach, expect, test } from 'vitest'
import { toasts } from '../../../shell/notices/notices.ts'
import { Refusal } from '../../../shell/requests/replies.ts'
import { forgotten } from './forgetting.ts'

beforeEach(() => {
  toasts.value = []
})

// Two failures still give one notice, since `forgotten` only asks whether some request failed with
// anything but a 404.
test.each([
  ['all have forgotten', [], 0],
  ['two could not be told', [new TypeError('Failed to fetch'), new Refusal({}, 500)], 1],
  ['the service knows no such character', [new Refusal({}, 404)], 0],
])('%s: %o gives %i notices', async (_, failures, notices) => {
  await forgotten(Promise.resolve(), ...failures.map((failure) => Promise.reject(failure)))
  expect(toasts.value).toHaveLength(notices)
})
