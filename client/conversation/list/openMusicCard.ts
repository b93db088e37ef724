/*
 * Opens the music player on the song of a card. A card without an id is first looked up, then the
 * session is filled from the card, the song found and the character, and only after that does the
 * route change, so the player finds its session in place.
 */
import type { Router } from 'vue-router'
import type { MusicCard } from '../../../contract/chat/chat.ts'
import { avatarOf } from '../../characters/shared/skillAvatar.ts'
import { safeAddress } from '../../kit/addresses.ts'
import { showToast } from '../../shell/notices/notices.ts'
import { musicSession } from '../../shell/stores/musicSession.ts'
import { userStore } from '../../shell/stores/userStore.ts'
import type { ChatState } from '../useChatState.ts'

/** Starts listening to a song together with the character. */
export async function openMusicCard(card: MusicCard, { slug, character }: ChatState, router: Router) {
  // Kept to notice, after the waiting below, that the user has gone to another page; they are then
  // not pulled into the player.
  const route = router.currentRoute.value
  // A music tag names no id
  const { resolveSong } = await import('../chatkit/music/findSong.ts')
  const song = card.id ? null : await resolveSong(card)
  if (router.currentRoute.value !== route) return
  // The player would open empty, and what is playing would end
  if (!card.id && !song) return showToast('这首歌现在没有可播的音源，换一首试试')
  const { picture, glyph } = avatarOf(slug, character.avatar)
  // The found song's platform comes before the card's, because the id used below is then also that
  // song's.
  const platform = song?.platform || card.platform || 'qq'
  musicSession.startSession({
    songTitle: card.title,
    songArtist: card.artist,
    songUrl: safeAddress(card.url, 'sound') ?? '',
    songCover: safeAddress(card.cover || song?.cover, 'picture') ?? '',
    songId: card.id || song?.id || '',
    songPlatform: platform,
    platform,
    sourceType: 'rerev',
    sourceId: slug,
    sourceName: character.name || 'TA',
    sourceAvatar: picture,
    sourceEmoji: glyph || '💕',
    userAvatar: userStore.avatarUrl,
  })
  await router.push('/music-player')
}
