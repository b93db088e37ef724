import { safeAddress } from '../kit/addresses.ts'
import { musicSession } from './stores/musicSession.ts'

/**
 * Decodes character references. Parsed as an attribute, where "&region=" in an address doesn't become "®ion=", and in a
 * separate document, where nothing loads or runs.
 */
function decoded(text = '') {
  const page = new DOMParser().parseFromString(`<i title="${text.replaceAll('"', '&quot;')}">`, 'text/html')
  return page.querySelector('i')?.title ?? ''
}

/** Plays the song that a piece of message markup carries in its data attributes. */
export function openMusicPlayer({ dataset }: HTMLElement) {
  musicSession.startSession({
    sessionId: `ms${Date.now()}`,
    songTitle: decoded(dataset.title) || '未知歌曲',
    songArtist: decoded(dataset.artist),
    songUrl: safeAddress(decoded(dataset.url), 'sound') ?? '',
    songCover: safeAddress(decoded(dataset.cover), 'picture') ?? '',
    sourceType: 'rerev',
    sourceName: 'AI',
    sourceEmoji: '🎵',
  })
  void window.__rerevRouter?.push('/music-player')
}
