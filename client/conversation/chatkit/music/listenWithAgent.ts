import type { Agent } from '../../../../contract/characters/agent.ts'
import type { MusicCard } from '../../../../contract/chat/chat.ts'
import { musicSession, type Song } from '../../../shell/stores/musicSession.ts'
import { userStore } from '../../../shell/stores/userStore.ts'

/** Begins a listening session with the agent who shared the card. `song` is what the catalogue found for it. */
export function listenWithAgent(song: Song, card: MusicCard, agentId: string, agent?: Partial<Agent>) {
  musicSession.startSession({
    songTitle: song.title || card.title || '未知歌曲',
    songArtist: song.artist || card.artist,
    songCover: song.cover || card.cover,
    songId: String(song.id),
    songPlatform: song.platform,
    platform: song.platform,
    queue: [song],
    queueIndex: 0,
    sourceType: 'agent',
    sourceId: agentId,
    sourceName: agent?.name || 'AI',
    sourceAvatar: agent?.avatarImage ?? '',
    sourceEmoji: agent?.emoji || '🤖',
    userAvatar: userStore.avatarUrl,
  })
}
