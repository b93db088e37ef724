import { fieldsOf } from '../../../contract/fields.ts'
import { deviceStorage } from '../../kit/storage.ts'

/** What a player said about the song it started, with the song's address. */
export interface SharedTrack {
  src: string
  title?: string
  artist?: string
  [field: string]: unknown
}

const TRACK_KEY = 'rerev_music_current'

/** All music plays on this element, so that two songs never sound at once. */
export const sharedAudioElement = typeof document === 'undefined' ? null : document.createElement('audio')

let track: SharedTrack | null = null
let errorHandler: (() => void) | null | undefined

sharedAudioElement?.addEventListener('error', () => {
  try {
    errorHandler?.()
  } catch {
    // The player that started the song may be gone by now
  }
})

/** Replaces whatever is playing. Without `meta` the remembered track stays as it was. */
export function playSharedAudio(src: string, onError?: (() => void) | null, meta?: object) {
  const audio = sharedAudioElement
  if (!audio || !src) return
  audio.pause()
  try {
    audio.currentTime = 0
  } catch {
    // A live stream can't be rewound, and is replaced anyway
  }
  errorHandler = onError
  audio.src = src
  audio.play().catch(() => {}) // A source that can't be played also raises the element's error event
  if (!meta) return
  track = { ...meta, src }
  deviceStorage.setJson(TRACK_KEY, track)
}

export const pauseSharedAudio = () => sharedAudioElement?.pause()

export function getSharedAudioTrack(): SharedTrack | null {
  if (track) return track
  const stored = fieldsOf(deviceStorage.json(TRACK_KEY))
  // An object URL doesn't survive a reload
  if (typeof stored?.src !== 'string' || stored.src.startsWith('blob:')) return null
  track = { ...stored, src: stored.src }
  return track
}
