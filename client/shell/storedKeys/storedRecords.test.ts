/*
 * Checks how a key finds its record: by its exact name first, then by a starred beginning, else
 * not at all.
 */
import { expect, test } from 'vitest'
import { storedRecordOf } from './storedRecords.ts'

// `toString` is inherited by plain objects, so a lookup without `Object.hasOwn` would return a
// function here.
test.each([
  ['zq_token', { owner: 'login' }],
  ['rerev_private_chat_a1', { owner: 'account', unites: 'deviceUnlessEmpty' }],
  ['zq_credits_cache', { owner: 'login' }],
  ['zq_credits_cache_138', { owner: 'login' }],
  ['rerev_private', undefined],
  ['toString', undefined],
])('%s', (key, record) => expect(storedRecordOf(key)).toEqual(record))
