/*
 * Runs the music routes against an HTTP server on loopback, to which the base addresses of all
 * three catalogues point. The server picks a canned reply by the path of a request and logs each
 * URL, so a test can tell a cached list from one that was fetched again. Each test starts a server
 * and a service of its own through one helper, then reads lists as songs and play requests as the
 * address they redirect to.
 */
import { once } from 'node:events'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { expect, onTestFinished, test } from 'vitest'
import type { Song } from '../../../contract/play/music.ts'
import { testService } from '../../testService.ts'

/**
 * The search test expects a duration of 30 for this record, not 269 seconds, because only the
 * preview can be played.
 */
const preview = {
  trackId: 7,
  trackName: '晴天',
  artistName: '某人',
  previewUrl: 'https://cdn.test/7.m4a',
  trackTimeMillis: 269_000,
}
/**
 * The spaces in the name must be trimmed in the list, the path outside ASCII must be encoded in
 * the redirect, and the script address of the homepage must not reach the song.
 */
const station = {
  stationuuid: 'r-1',
  name: ' 夜电台 ',
  url_resolved: 'http://air.test/夜',
  homepage: 'javascript:alert(1)',
}
const track = {
  id: 'a1',
  title: 'Drift',
  user: { name: 'Ann' },
  artwork: null,
  duration: 90,
  permalink: '/ann/drift',
}
/**
 * The keys are paths without a query. The extra records are there to be dropped: one has no
 * preview address, one is null, and one station streams from a file address.
 */
const replies: Record<string, unknown> = {
  '/search': { results: [preview, { trackId: 8, trackName: '没有试听' }, null] },
  '/lookup': { results: [preview] },
  '/v1/tracks/trending': { data: [track] },
  '/json/stations/search': [station, { stationuuid: 'r-2', name: '坏', url_resolved: 'file:///etc/passwd' }],
  '/json/stations/byuuid/r-1': [station],
}

/** A service whose catalogues are a server on loopback; what that doesn't know, it answers with 500. */
async function musicService() {
  const asked: string[] = []
  const server = createServer(({ url = '' }, response) => {
    asked.push(url)
    // The query plays no part here, so a search for any words gets the same records.
    const reply = replies[url.split('?')[0] ?? '']
    response.writeHead(reply ? 200 : 500).end(JSON.stringify(reply))
  }).listen(0, '127.0.0.1')
  // Port 0 lets the system choose a free port, which can be read only once the server listens.
  await once(server, 'listening')
  onTestFinished(() => void server.close())
  const base = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
  const made = testService({ ITUNES_BASE: base, AUDIUS_BASE: base, RADIO_BASE: base })
  const login = made.logIn()
  const get = (path: string, who = login) => made.ask(`/api/music/${path}`, who)
  return {
    ...made,
    base,
    asked,
    login,
    list: async (path: string) => (await (await get(path)).json()) as { songs: Song[]; fallback?: boolean },
    // Gives the target of the redirect or, without one, the status, so one comparison covers both
    // played and refused songs.
    audio: async (query: string, who = login) => {
      const response = await get(`play?${query}`, who)
      return response.headers.get('location') ?? response.status
    },
  }
}

test('the records of the catalogues become songs, without those that are unplayable or unsafe', async () => {
  const { list, asked } = await musicService()
  expect((await list('search?q=晴天&platform=itunes')).songs).toMatchObject([
    { id: '7', platform: 'itunes', preview: true, duration: 30 },
  ])
  expect((await list('hot')).songs).toMatchObject([
    { id: 'a1', artist: 'Ann', cover: '', sourceUrl: 'https://audius.co/ann/drift' },
  ])
  expect((await list('hot?platform=radio&region=cn')).songs).toEqual([
    { id: 'r-1', platform: 'radio', title: '夜电台', artist: '网络电台', cover: '', duration: 0, live: true },
  ])
  // This repeats the second list and must come from the cache: four lists, three requests.
  await list('hot')
  expect(asked).toHaveLength(3)
  expect(asked[2]).toContain('countrycode=CN')
})

test('a failing catalogue is asked once and the built-in tunes stand in; their titles are always found', async () => {
  const { list, asked } = await musicService()
  await list('search?q=jazz&platform=audius')
  // Other words, yet still one request: the failure is remembered for the catalogue, not just for
  // the query.
  const { songs, fallback } = await list('search?q=lofi&platform=audius')
  expect([fallback, songs.length, songs[0]?.platform, asked.length]).toEqual([true, 4, 'builtin', 1])
  // Both words occur in the title and artist of one built-in tune, and its title is part of the
  // query, so it comes before the song of the catalogue.
  const found = await list('search?q=竹纸 木楼二层&platform=itunes')
  expect(found.songs.map(({ title }) => title)).toEqual(['竹纸', '晴天'])
})

test('songs play by their ids, also when no list has named them since the start', async () => {
  const { audio, list, base } = await musicService()
  expect(await audio('platform=itunes&id=7')).toBe('https://cdn.test/7.m4a')
  expect(await audio('platform=radio&id=r-1')).toBe('http://air.test/%E5%A4%9C')
  // The id of a built-in tune wins over the platform, which here names no catalogue.
  expect(await audio('platform=qq&mid=late-train&title=x&artist=')).toBe('/tunes/late-train.mp3')
  await list('hot')
  expect(await audio('platform=qq&mid=a1')).toContain(`${base}/v1/tracks/a1/stream?app_name=`)
  // The lookup answers with song 7 whatever is asked, so a record with another id must not be
  // played.
  expect(await audio('platform=itunes&id=9')).toBe(404)
  // The id may hold only word characters and hyphens, so the query is refused before any catalogue
  // is asked.
  expect(await audio('platform=audius&id=http://evil.test/')).toBe(400)
})

test('an imported song is real audio, plays in ranges for its owner alone, and stays out of exports', async () => {
  const { ask, login, logIn, list, audio } = await musicService()
  const upload = (content: string) => {
    const body = new FormData()
    body.append('file', new File([content], 'a.mp3', { type: 'audio/mpeg' }))
    body.append('title', '我的歌')
    body.append('duration', '61')
    return ask('/api/music/local/upload', { ...login, method: 'POST', body })
  }
  // The name and type claim MP3, but the kind is read from the bytes.
  expect((await upload('<html><script>')).status).toBe(400)
  await upload('ID3 and a song') // Its answer was lost
  // The same bytes again must give the stored song, so the list below holds one entry instead of
  // two.
  const { song } = (await (await upload('ID3 and a song')).json()) as { song: Song }
  expect((await list('hot?platform=local')).songs).toMatchObject([
    { id: song.id, title: '我的歌', duration: 61 },
  ])
  expect((await list('search?platform=local&q=别的')).songs).toEqual([])

  const address = String(await audio(`platform=local&id=${song.id}`))
  // Both ends of a range are included: bytes 4 to 6 of "ID3 and a song" are "and".
  const part = await ask(address, { headers: { ...login.headers, range: 'bytes=4-6' } })
  expect([part.status, part.headers.get('content-type'), await part.text()]).toEqual([
    206,
    'audio/mpeg',
    'and',
  ])
  expect(await audio(`platform=local&id=${song.id}`, logIn())).toBe(404)

  const exported = await (await ask('/api/user/export/file', login)).text()
  // The end mark shows that the export is complete; otherwise the missing id would prove nothing.
  expect(exported).toContain('"end":true')
  expect(exported).not.toContain(song.id)
})
