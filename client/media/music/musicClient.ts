/*
 * Talks to the music service: popular songs, search, upload, and the address a song is played
 * from. The two lists share one request path that turns failures into an empty list, whereas an
 * upload throws, so its caller can report the file that failed.
 */
import { listOf, recordOf, textOf } from '../../../contract/fields.ts'
import { type Song, songOf } from '../../../contract/play/music.ts'
import { formOf, queryOf } from '../../shell/requests/requestTable.ts'
import { askOnce, sendOnce } from '../../shell/requests/send.ts'

interface SongList {
  songs: Song[]
  /** The catalogue didn't answer, and the built-in tunes stand in for it. */
  isFallback: boolean
}

/**
 * Failures all return this same object, so its array must not be changed in place.
 */
export const noSongs: SongList = { songs: [], isFallback: false }

async function askSongs(path: string): Promise<SongList> {
  try {
    const reply = await askOnce('GET', path)
    if (reply.code === 200) return { songs: listOf(reply.songs, songOf), isFallback: reply.fallback === true }
  } catch (failure) {
    console.warn('Songs could not be loaded:', failure)
  }
  return noSongs
}

/**
 * `radio_cn` exists only on the client: the service gets platform `radio` with region `cn`. Other
 * sources are sent under their own id.
 */
const platformOf = (source?: string) =>
  source === 'radio_cn' ? { platform: 'radio', region: 'cn' } : { platform: source }

/** The lists never reject: a failure is an empty list. */
export const musicClient = {
  hot: (source?: string, limit?: number) =>
    askSongs(`/api/music/hot${queryOf({ ...platformOf(source), limit })}`),
  search: (q: string, source: string, limit: number) =>
    askSongs(`/api/music/search${queryOf({ q, ...platformOf(source), limit })}`),

  async upload(file: File, title: string, duration: number): Promise<Song> {
    const body = formOf('file', file, file.name)
    body.append('title', title)
    body.append('duration', String(Math.round(duration)))
    const response = await sendOnce(['makes', 'POST', '/api/music/local/upload', body])
    // A body that isn't JSON becomes an empty record, which then fails the check below and gives
    // the default error text.
    const reply = recordOf(await response.json().catch(() => ({})))
    const song = response.ok && reply.code === 200 && songOf(reply.song)
    if (!song) throw new Error(textOf(reply.error) || '导入失败')
    return song
  },
}

export const playAddress = ({ platform, id, title }: Song) =>
  `/api/music/play${queryOf({ platform: platform || 'audius', id, title })}`
