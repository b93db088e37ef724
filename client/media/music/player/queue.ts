/*
 * Works out what the player plays: the songs of a session, the place to start, and the song that
 * follows. The functions keep no state, so the caller holds the current index.
 */
import { listOf, numberOf } from '../../../../contract/fields.ts'
import { type Song, songOf } from '../../../../contract/play/music.ts'
import type { MusicSessionState } from '../../../shell/stores/musicSession.ts'

export type RepeatMode = 'off' | 'all' | 'one'

/** The session's queue, else its one song. */
export function queueOf(session: MusicSessionState | null): Song[] {
  if (!session) return []
  const single = {
    id: session.songId,
    platform: session.songPlatform || session.platform || 'audius',
    title: session.songTitle,
    artist: session.songArtist,
    cover: session.songCover,
  }
  return listOf(session.queue.length > 0 ? session.queue : [single], songOf)
}

/**
 * Index 7 of 3 songs gives 2; an empty queue gives 0.
 */
export const startIndex = (queueIndex: unknown, length: number) =>
  Math.max(0, Math.min(Math.floor(numberOf(queueIndex)), length - 1))

/** Undefined at the end of the queue. */
export function nextIndex(index: number, length: number, isShuffled: boolean, repeat: RepeatMode) {
  // Jumps 1 to `length - 1` places, so the same index never repeats: from 1 of 3 it reaches 2 or
  // 0. Shuffled play therefore has no end.
  if (isShuffled && length > 1) return (index + 1 + Math.floor(Math.random() * (length - 1))) % length
  if (index + 1 < length) return index + 1
  return repeat === 'all' ? 0 : undefined
}
