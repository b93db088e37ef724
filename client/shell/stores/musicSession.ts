import { shallowRef } from 'vue'
import { deviceStorage } from '../../kit/storage.ts'

/** A song as the music catalogue gives it; fields not named here are handed on. */
export interface Song {
  id: string | number
  platform?: string
  title?: string
  artist?: string
  cover?: string
  /** Seconds. */
  duration?: number
  [field: string]: unknown
}

/** Listening together: the song, who listens along, and what comes next. */
export interface MusicSessionState {
  sessionId: string
  songTitle: string
  songArtist: string
  songUrl: string
  songCover: string
  songId: string
  songPlatform: string
  sourceType: 'rerev' | 'agent'
  sourceId: string
  sourceName: string
  sourceAvatar: string
  sourceEmoji: string
  userAvatar: string
  platform: string
  loggedIn: boolean
  queue: Song[]
  queueIndex: number
  startedAt: number
  active: boolean
  endedAt?: number
  updatedAt?: number
}

interface MusicChatEntry {
  role: string
  content: string
  timestamp: number
  /** An answer that came after the player was left, and that nobody has seen yet. */
  isLate?: boolean
  [field: string]: unknown
}

type Message = { role: string; content: string; [field: string]: unknown }
type SongChange = Partial<Song> & { queue?: Song[]; queueIndex?: number }

const STATE_KEY = 'rerev_music_state'
const CHAT_KEY = 'rerev_music_chat'

// Once written, the state is read from memory, even if storage refused it
let state: MusicSessionState | null = null
const chat = shallowRef<MusicChatEntry[] | null>(null)

function storedState(): MusicSessionState | null {
  const stored = deviceStorage.json(STATE_KEY)
  if (typeof stored !== 'object' || stored === null || !('sessionId' in stored)) return null
  const { queue } = stored as Partial<MusicSessionState>
  return { ...(stored as MusicSessionState), queue: Array.isArray(queue) ? queue : [] }
}

function storedChat(): MusicChatEntry[] {
  const stored = deviceStorage.json(CHAT_KEY)
  return Array.isArray(stored) ? stored : []
}

function keep(next: MusicSessionState) {
  state = next
  deviceStorage.setJson(STATE_KEY, next)
  return next
}

function keepChat(next: MusicChatEntry[]) {
  chat.value = next
  deviceStorage.setJson(CHAT_KEY, next)
  return next
}

const placeOf = (index: unknown, otherwise: number) => (Number.isInteger(index) ? Number(index) : otherwise)

export const musicSession = {
  getState: () => state ?? storedState(),

  startSession(fields: Partial<MusicSessionState> = {}) {
    const last = musicSession.getMessages().at(-1)
    const isGoingOn = musicSession.getState()?.sourceId === fields.sourceId
    // An answer that is still to come, or to be seen, has been paid for
    if (!isGoingOn || !(last?.role === 'user' || last?.isLate)) keepChat([])
    return keep({
      sessionId: fields.sessionId || `ms${Date.now()}`,
      songTitle: fields.songTitle ?? '',
      songArtist: fields.songArtist ?? '',
      songUrl: fields.songUrl ?? '',
      songCover: fields.songCover ?? '',
      songId: fields.songId ?? '',
      songPlatform: fields.songPlatform || fields.platform || '',
      sourceType: fields.sourceType || 'rerev',
      sourceId: fields.sourceId ?? '',
      sourceName: fields.sourceName ?? '',
      sourceAvatar: fields.sourceAvatar ?? '',
      sourceEmoji: fields.sourceEmoji ?? '',
      userAvatar: fields.userAvatar ?? '',
      platform: fields.platform ?? '',
      loggedIn: fields.loggedIn ?? false,
      queue: Array.isArray(fields.queue) ? fields.queue : [],
      queueIndex: placeOf(fields.queueIndex, 0),
      startedAt: Date.now(),
      active: true,
    })
  },

  endSession() {
    const current = musicSession.getState()
    if (current) keep({ ...current, active: false, endedAt: Date.now() })
  },

  getMessages: () => chat.value ?? storedChat(),

  addMessage: (message: Message) =>
    keepChat([...musicSession.getMessages(), { ...message, timestamp: Date.now() }]),

  noteSeen: () => keepChat(musicSession.getMessages().map((entry) => ({ ...entry, isLate: false }))),

  /** What was said beside the song goes with the chat of the character who listens along, or with all chats. */
  forgetChat(character?: string) {
    if (character !== undefined && musicSession.getState()?.sourceId !== character) return
    chat.value = null
    deviceStorage.remove(CHAT_KEY)
  },

  /** The next song of the same session. Its address is asked for when it is played. */
  updateSong(song: SongChange) {
    const current = musicSession.getState()
    if (!current) return null
    return keep({
      ...current,
      songTitle: song.title ?? '',
      songArtist: song.artist ?? '',
      songId: String(song.id ?? ''),
      songUrl: '',
      songPlatform: song.platform || 'audius',
      songCover: song.cover || current.songCover,
      queue: Array.isArray(song.queue) ? song.queue : current.queue,
      queueIndex: placeOf(song.queueIndex, current.queueIndex),
      updatedAt: Date.now(),
    })
  },

  /** A song already queued isn't queued again. */
  enqueue(track: Song) {
    const current = musicSession.getState()
    if (!current) return null
    const isQueued = current.queue.some(({ id, platform }) => id === track.id && platform === track.platform)
    return keep({ ...current, queue: isQueued ? current.queue : [...current.queue, track] })
  },

  clear() {
    state = null
    chat.value = null
    deviceStorage.remove(STATE_KEY)
    deviceStorage.remove(CHAT_KEY)
  },
}
