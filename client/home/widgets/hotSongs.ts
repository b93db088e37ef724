/*
 * Fetches the hot songs, cut down to four fields, and builds the address that plays one.
 */
import type { Song } from '../../../contract/play/music.ts'
import { musicClient } from '../../media/music/musicClient.ts'

export type HotSong = Pick<Song, 'id' | 'title' | 'artist' | 'platform'>

/** Empty after any failure: the players have their own way of showing that. */
export async function loadHotSongs(): Promise<HotSong[]> {
  const { songs } = await musicClient.hot()
  // A missing or empty platform becomes `qq`; `playAddress` would otherwise write a missing one as
  // the text "undefined".
  return songs.map(({ id, title, artist, platform }) => ({ id, title, artist, platform: platform || 'qq' }))
}

export function playAddress({ id, platform, title, artist }: HotSong) {
  const values = Object.entries({ mid: id, platform, title, artist })
  return `/api/music/play?${values.map(([name, value]) => `${name}=${encodeURIComponent(value)}`).join('&')}`
}
