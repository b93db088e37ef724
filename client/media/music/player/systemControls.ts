import type { Song } from '../../../../contract/play/music.ts'
import { safeAddress } from '../../../kit/addresses.ts'
import { sourceLabel } from '../songs.ts'

const actionNames = ['play', 'pause', 'previoustrack', 'nexttrack'] as const
type Actions = Record<(typeof actionNames)[number], () => void>

function publish(metadata: MediaMetadataInit | undefined, actions?: Actions) {
  try {
    navigator.mediaSession.metadata = metadata ? new MediaMetadata(metadata) : null
    for (const name of actionNames) navigator.mediaSession.setActionHandler(name, actions?.[name] ?? null)
  } catch {
    // Many web views have no media controls, or only some of the actions
  }
}

/** Shows the song on the lock screen and takes the headset's keys. */
export function updateMediaSession(song: Song, partnerName: string, actions: Actions) {
  const src = safeAddress(song.cover, 'picture')
  publish(
    {
      title: song.title || '一起听',
      artist: song.artist || partnerName,
      album: sourceLabel(song.platform),
      artwork: src ? [{ src, sizes: '512x512' }] : [],
    },
    actions,
  )
}

export const clearMediaSession = () => publish(undefined)
