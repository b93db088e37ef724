// The public catalogues: how each is asked, and how its records become songs.
import { idOf, listOf, numberOf, recordOf, textOf } from '../../../contract/fields.ts'
import { type Song, webAddressOf } from '../../../contract/play/music.ts'
import type { ServiceSettings } from '../../settings.ts'

/** A song with the address of its audio, which only the service uses. */
export interface Track {
  song: Song
  audio: string
}

export interface Wanted {
  /** Empty for the catalogue's current list. */
  text: string
  limit: number
  /**
   * Only the radio reads this; it narrows the search to one country.
   */
  isChinese?: boolean
}

/**
 * The library appends each path to `base`, so paths begin with a slash and bring their own query.
 * `read` serves the answers of both `listPath` and `songPath`, and it takes `unknown` because the
 * reply is parsed JSON of no proven shape.
 */
interface Catalogue {
  /** Empty when the catalogue is switched off. */
  base: string
  listPath: (wanted: Wanted) => string
  /** Where to ask for one song; missing where `audioOf` tells its audio without asking. */
  songPath?: (id: string) => string
  audioOf?: (id: string) => string
  read: (reply: unknown) => Track[]
}

/**
 * Each name is also the `platform` of that catalogue's songs. The library compares the two when it
 * looks for a listed track, so they have to stay equal.
 */
export type CatalogueName = 'itunes' | 'audius' | 'radio'

const APP_NAME = 'listen-together'
/** The search of this catalogue has no charts. */
const POPULAR = '华语流行'

/**
 * Only the values are encoded, since the names are fixed in this code: { term: 'a&b', limit: 5 }
 * gives 'term=a%26b&limit=5'.
 */
const query = (values: Record<string, string | number>) =>
  Object.entries(values)
    .map(([name, value]) => `${name}=${encodeURIComponent(value)}`)
    .join('&')

/**
 * A record without a web address for its audio, an id or a title gives undefined, so it doesn't
 * become a track.
 */
function trackOf(song: Song, address: unknown): Track | undefined {
  const audio = webAddressOf(address)
  return audio && song.id && song.title ? { song, audio } : undefined
}

const itunes = (base: string): Catalogue => ({
  base,
  listPath: ({ text, limit }) =>
    `/search?${query({ term: text || POPULAR, media: 'music', entity: 'song', limit })}`,
  songPath: (id) => `/lookup?${query({ id })}`,
  read: (reply) =>
    listOf(recordOf(reply).results, (value) => {
      const found = recordOf(value)
      // The length is capped at 30 seconds: 240000 ms gives 30 and 12000 ms gives 12. One that is
      // missing or rounds to 0 counts as 30. A cover address without the small size in it is kept
      // unchanged.
      const song = {
        id: idOf(found.trackId),
        platform: 'itunes',
        title: textOf(found.trackName),
        artist: textOf(found.artistName),
        album: textOf(found.collectionName),
        cover: webAddressOf(found.artworkUrl100)?.replace('/100x100bb', '/600x600bb') ?? '',
        // The length of what plays, not of the whole track
        duration: Math.min(Math.round(numberOf(found.trackTimeMillis) / 1000) || 30, 30),
        license: 'Apple Music 官方试听',
        preview: true,
        sourceUrl: webAddressOf(found.trackViewUrl),
      }
      return trackOf(song, found.previewUrl)
    }),
})

function audius(base: string): Catalogue {
  // The address follows from the id alone, so the library can play a song that has left its cache
  // without asking the catalogue again.
  const audioOf = (id: string) => `${base}/v1/tracks/${encodeURIComponent(id)}/stream?app_name=${APP_NAME}`
  return {
    base,
    listPath: ({ text, limit }) =>
      text
        ? `/v1/tracks/search?${query({ query: text, limit, app_name: APP_NAME })}`
        : `/v1/tracks/trending?${query({ limit, app_name: APP_NAME })}`,
    audioOf,
    read: (reply) =>
      listOf(recordOf(reply).data, (value) => {
        const found = recordOf(value)
        // A permalink may be just a path, which needs the site in front; anything else has to be a
        // web address itself.
        const page = textOf(found.permalink)
        const song = {
          id: idOf(found.id),
          platform: 'audius',
          title: textOf(found.title),
          artist: textOf(recordOf(found.user).name),
          cover: webAddressOf(recordOf(found.artwork)['480x480']) ?? '',
          duration: numberOf(found.duration),
          license: textOf(found.license),
          sourceUrl: page.startsWith('/') ? `https://audius.co${page}` : webAddressOf(page),
        }
        // An address is built even for an empty id, so it's the id check in `trackOf` that drops
        // such a record.
        return trackOf(song, audioOf(song.id))
      }),
  }
}

const radio = (base: string): Catalogue => ({
  base,
  // Stations come with the most clicked first, so an empty `text` still gives a useful list. When
  // `isChinese` isn't set, the spread adds nothing and no country is sent.
  listPath: ({ text, limit, isChinese }) =>
    `/json/stations/search?${query({
      name: text,
      limit,
      hidebroken: 'true',
      order: 'clickcount',
      reverse: 'true',
      ...(isChinese && { countrycode: 'CN' }),
    })}`,
  songPath: (id) => `/json/stations/byuuid/${encodeURIComponent(id)}`,
  // The reply is the list itself, not an object around it as with the other two.
  read: (reply) =>
    listOf(reply, (value) => {
      const found = recordOf(value)
      // A station has no end, so the length is 0 and `live` tells it from a song of unknown
      // length.
      const song = {
        id: idOf(found.stationuuid),
        platform: 'radio',
        title: textOf(found.name).trim(),
        artist: textOf(found.country) || '网络电台',
        cover: webAddressOf(found.favicon) ?? '',
        duration: 0,
        live: true,
        sourceUrl: webAddressOf(found.homepage),
      }
      // The plain `url` is used only when the resolved one is missing or empty. A resolved address
      // that isn't a web address drops the station without trying the other.
      return trackOf(song, found.url_resolved || found.url)
    }),
})

export const cataloguesOf = ({ musicBases }: ServiceSettings): Record<CatalogueName, Catalogue> => ({
  itunes: itunes(musicBases.itunes),
  audius: audius(musicBases.audius),
  radio: radio(musicBases.radio),
})
