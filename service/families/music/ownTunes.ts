import { BUILT_IN } from '../../../contract/play/music.ts'
import { tunes } from '../../writer/bundledMedia.ts'
import type { Track } from './catalogues.ts'

/** The tunes that come with the client: what characters send, and what plays without a network. */
export const ownTunes: Track[] = Object.entries(tunes).map(([name, { title, artist, cover, seconds }]) => ({
  song: {
    id: name,
    platform: BUILT_IN,
    title,
    artist,
    cover: `/pictures/${cover}.webp`,
    duration: seconds,
    album: 'App 自带的合成小曲',
  },
  audio: `/tunes/${name}.mp3`,
}))
