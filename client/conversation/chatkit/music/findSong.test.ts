/*
 * Checks the search for a playable song from the bottom up: comparing characters, scoring
 * candidates, then `resolveSong` against a faked catalogue that records each query. The order of
 * those queries is part of what is tested.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { fakeService } from '../../../testing/fakeService.ts'
import { charSetSimilarity, type PlayableSong, pickBestSong, resolveSong, toSimplified } from './findSong.ts'

/**
 * The id must not be empty, because `pickBestSong` gives a song without one a score of 0.
 */
const song = (title: string, artist = ''): PlayableSong => ({
  id: title,
  platform: 'audius',
  title,
  artist,
  cover: '',
  duration: 0,
})

afterEach(() => {
  vi.unstubAllGlobals()
})

/**
 * Answers searches with the songs that `found` returns; undefined stands for a failed search and
 * sends a page instead of JSON. The returned list fills up as queries arrive.
 */
function catalogue(found: (query: URLSearchParams) => unknown[] | undefined) {
  const asked: string[] = []
  fakeService({
    '*': ({ query }) => {
      asked.push(`${query.get('platform')}: ${query.get('q')}`)
      const songs = found(query)
      return songs ? { code: 200, songs } : new Response('<html>')
    },
  })
  return asked
}

test('traditional characters count as their simplified forms', () => {
  expect(toSimplified('聽雨')).toBe('听雨')
  expect(pickBestSong([song('聽雨')], '听雨', '')?.title).toBe('聽雨')
})

// Blanks don't count. `夜航` and `夜` share 1 character of at most 2, which gives 0.5.
test('shared characters make texts alike', () => {
  expect(charSetSimilarity('夜 航', '航夜')).toBe(1)
  expect(charSetSimilarity('夜航', '夜')).toBe(0.5)
  expect(charSetSimilarity('', '夜')).toBe(0)
})

// The plain title scores 100, the live and backing versions 100 - 30 = 70. An equal score doesn't
// replace the earlier song. `夜` scores 0: a single character is too short to count as contained in
// the title.
test.each([
  ['the plain recording', ['夜航 (Live)', '夜航', '夜航（伴奏）'], '夜航', '', '夜航'],
  ['the earlier of two equals', ['夜航', '夜航 '], '夜航', '', '夜航'],
  ['nothing that only shares a character', ['白昼', '夜'], '夜航', '', undefined],
])('%s wins', (_, titles, title, artist, winner) => {
  expect(
    pickBestSong(
      titles.map((name) => song(name)),
      title,
      artist,
    )?.title,
  ).toBe(winner)
})

// Both titles are exact and score 100; the matching singer adds 25 and the close title 10, so the
// second song wins with 135.
test('the wanted singer wins', () => {
  const songs = [song('夜航', '某人'), song('夜航', '陈粒')]
  expect(pickBestSong(songs, '夜航', '陈粒')).toBe(songs[1])
})

test('a song that can be played is taken as it is', async () => {
  const asked = catalogue(() => [])
  expect(await resolveSong({ id: '5', platform: 'jamendo' })).toMatchObject({
    id: '5',
    platform: 'jamendo',
    title: '未命名曲目',
  })
  expect(asked).toEqual([])
})

// iTunes fails for both queries, with and without the singer, before Audius is asked. Its first
// query already finds a match, so the search by title alone isn't sent there.
test('a song of a site that plays nothing here is looked for by its title, failures passed over', async () => {
  const asked = catalogue((query) => {
    if (query.get('platform') === 'itunes') return
    return [{ id: 7, platform: 'audius', title: '夜航', artist: '陈粒' }]
  })
  const found = await resolveSong({ id: '5', platform: 'qq', title: '《夜航》', artist: '陈粒' })
  expect(found).toMatchObject({ id: '7', title: '夜航' })
  expect(asked).toEqual(['itunes: 夜航 陈粒', 'itunes: 夜航', 'audius: 夜航 陈粒'])
})
