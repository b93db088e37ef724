import { Hono } from 'hono'
import * as v from 'valibot'
import { numberOf, oneOf, recordOf, textOf } from '../../../contract/fields.ts'
import { BUILT_IN, type Song } from '../../../contract/play/music.ts'
import { loggedIn } from '../../guards/authentication.ts'
import { checkedForm, checkedQuery, formFile, wholeNumber } from '../../guards/checkedBody.ts'
import { Refusal } from '../../guards/refusal.ts'
import { trimmedUpTo } from '../../guards/schemas.ts'
import { soundKind } from '../../guards/sounds.ts'
import type { Service } from '../../service.ts'
import { files } from '../../store/files.ts'
import { fileAddress } from '../files.ts'
import { library } from './library.ts'
import { ownTunes } from './ownTunes.ts'

const PURPOSE = 'music'
const LARGEST_FILE = 20 * 1024 * 1024
const LONGEST_TITLE = 200

const Words = v.optional(trimmedUpTo(500), '')
const Id = v.optional(v.pipe(v.string(), v.regex(/^[\w-]{0,100}$/)), '')
const List = v.object({ q: Words, platform: Words, region: Words, limit: wholeNumber(12, 1, 50) })
const Play = v.object({ platform: Words, id: Id, mid: Id, title: Words })
const Upload = v.object({
  file: formFile,
  title: v.optional(v.string(), ''),
  duration: v.optional(v.string()),
})

const catalogueOf = (platform: string) =>
  oneOf(platform === 'radio_cn' ? 'radio' : platform, ['itunes', 'audius', 'radio'] as const)

/** Every word of the text occurs in the song's title or artist. */
function matching(songs: Song[], text: string) {
  const words = text.toLowerCase().split(/\s+/)
  return songs.filter(({ title, artist }) =>
    words.every((word) => `${title} ${artist}`.toLowerCase().includes(word)),
  )
}

function localSong(id: string, details: unknown): Song {
  const { title, duration } = recordOf(details)
  return {
    id,
    platform: 'local',
    title: textOf(title) || '未命名',
    artist: '本机音乐',
    cover: '',
    duration: numberOf(duration),
    license: '本机文件',
  }
}

/** Songs of the public catalogues, the built-in tunes and the user's own files. */
export function music(service: Service) {
  const stored = service.store.use(files)
  const catalogues = library(service)
  const tunes = ownTunes.map(({ song }) => song)
  const routes = new Hono<{ Variables: { account: number } }>()
  routes.use('*', loggedIn)

  const localSongs = (account: number) =>
    stored.list(account, PURPOSE).map(({ id, details }) => localSong(id, JSON.parse(details ?? '{}')))

  async function songsFor(account: number, { q, platform, region, limit }: v.InferOutput<typeof List>) {
    // The user's files are never cut off: an import brings more at once than the client asks for
    if (platform === 'local') return { songs: matching(localSongs(account), q) }
    const name = catalogueOf(platform || 'audius')
    const isChinese = region === 'cn' || platform === 'radio_cn'
    const tracks = name && (await catalogues.list(name, { text: q, limit, isChinese }))
    const own = matching(tunes, q)
    if (!tracks) return { songs: (own.length > 0 ? own : tunes).slice(0, limit), fallback: true }
    // Characters send the built-in tunes, and their cards are searched by title like any other
    const named = own.filter(({ title }) => q.includes(title))
    return { songs: [...named, ...tracks.map(({ song }) => song)].slice(0, limit) }
  }

  async function audioOf(account: number, platform: string, id: string, title: string) {
    const name = catalogueOf(platform)
    if (name) return catalogues.audioOf(name, id, title)
    if (platform === 'local') {
      return stored.find(account, id)?.purpose === PURPOSE ? fileAddress(id, 'audio') : undefined
    }
    // The desk widgets name the platform "qq" for every song of the list they were given
    const tune = ownTunes.find(({ song }) => song.id === id)
    if (tune || platform === BUILT_IN) return tune?.audio
    return (catalogues.listed(id) ?? (await found(id, title)))?.audio
  }

  /** The default list may have left the cache since a widget loaded it. */
  async function found(id: string, title: string) {
    const tracks = await catalogues.list('audius', { text: title, limit: 12 })
    return tracks?.find(({ song }) => song.id === id)
  }

  routes.get('/search', async (c) =>
    c.json({ code: 200, ...(await songsFor(c.get('account'), checkedQuery(c, List))) }),
  )
  routes.get('/hot', async (c) =>
    c.json({ code: 200, ...(await songsFor(c.get('account'), { ...checkedQuery(c, List), q: '' })) }),
  )

  /** Redirects the player to the audio, so the service never opens an untrusted catalogue address and keeps no copy. */
  routes.get('/play', async (c) => {
    const { platform, id, mid, title } = checkedQuery(c, Play)
    const audio = (id || mid) && (await audioOf(c.get('account'), platform, id || mid, title))
    if (!audio) throw new Refusal(404, '这首音频暂时不可用')
    return c.redirect(audio.replace(/[^!-~]+/g, (chars) => encodeURIComponent(Buffer.from(chars).toString())))
  })

  routes.post('/local/upload', async (c) => {
    const { file, title, duration } = await checkedForm(c, Upload, { error: '请选择音频文件' })
    const { bytes } = file
    if (bytes.length > LARGEST_FILE) throw new Refusal(413, '文件过大，最大 20MB')
    const kind = soundKind(bytes)
    if (!kind) throw new Refusal(400, '不是支持的音频格式')
    const account = c.get('account')
    const details = {
      title: title.trim().slice(0, LONGEST_TITLE),
      duration: Math.max(Math.round(numberOf(duration)), 0),
    }
    // An import whose answer was lost is tried again, and a song can't be deleted
    const known = stored
      .list(account, PURPOSE)
      .find(({ id, size }) => size === bytes.length && stored.read(account, id)?.bytes.equals(bytes))
    if (known) return c.json({ code: 200, song: localSong(known.id, JSON.parse(known.details ?? '{}')) })
    const id = stored.add(account, { purpose: PURPOSE, type: kind.type, bytes, details }, service.now())
    return c.json({ code: 200, song: localSong(id, details) })
  })

  return routes
}
