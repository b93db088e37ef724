import { listOf } from '../../../contract/fields.ts'
import { type Song, songOf } from '../../../contract/play/music.ts'
import { deviceStorage } from '../../kit/storage.ts'
import { holdsSong, songKey } from './songs.ts'

const KEY = 'rerev_music_favs'

/** What is stored of a favourite. */
type FavoriteSong = Pick<Song, 'id' | 'platform' | 'title' | 'artist' | 'cover'>

/** The newest first. */
export const readFavouriteSongs = () => listOf(deviceStorage.json(KEY), songOf)

/** Adds or removes the song, and gives the list as it is stored then. */
export function toggleFavourite(song: Song): Song[] {
  const before = readFavouriteSongs()
  const songs = holdsSong(before, song)
    ? before.filter((one) => songKey(one) !== songKey(song))
    : [song, ...before]
  const isStored = deviceStorage.setJson(
    KEY,
    songs.map(
      ({ id, platform, title, artist, cover }): FavoriteSong => ({ id, platform, title, artist, cover }),
    ),
  )
  return isStored ? songs : before
}
