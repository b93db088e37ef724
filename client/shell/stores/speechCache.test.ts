/*
 * Covers how a speech key is put together and how the cache works from memory alone, where the
 * database can't be opened: a put answers false yet keeps the audio.
 */
import { expect, test } from 'vitest'
import { purgeTtsCache, ttsCacheGet, ttsCacheKey, ttsCachePut } from './speechCache.ts'

test('speech has a key for each voice and manner', () => {
  expect(ttsCacheKey('晚安')).toBe('||晚安')
  const voice = { source: 'mimo-preset', voice_id: 'v1' }
  expect(ttsCacheKey('晚安', { ...voice, style: '' })).toBe('mimo-preset|v1|晚安')
  expect(ttsCacheKey('晚安', { ...voice, style: '慵懒' })).not.toBe(ttsCacheKey('晚安', voice))
})

test('without a database the last 80 spoken texts are still at hand', async () => {
  const audio = new Blob(['sound'])
  expect(await purgeTtsCache()).toBe(false)
  expect(await ttsCachePut('none', undefined)).toBe(false)
  // This puts 81 texts, 0 to 80, into room for 80. The last one pushes out "text 0", which gives
  // the one miss, and "text 1" gives the one hit.
  for (let count = 0; count <= 80; count++) expect(await ttsCachePut(`text ${count}`, audio)).toBe(false)
  expect(await ttsCacheGet('text 0')).toBeNull()
  expect(await ttsCacheGet('text 1')).toBe(audio)
  expect(window.__ttsCacheInfo?.()).toEqual({ memSize: 80, hit: 1, miss: 1 })
})
