export const voiceSources = ['mimo-preset', 'mimo-clone', 'mimo-voicedesign'] as const

/** The voice that a text is spoken in. */
export interface VoiceChoice {
  source: (typeof voiceSources)[number]
  voice_id: string
  /** The manner of speaking, in words; mostly empty. */
  style: string
}

export const defaultVoice: VoiceChoice = { source: 'mimo-preset', voice_id: '冰糖', style: '' }

/** Body of `POST /api/chat/<key>/tts`. Without a voice the service takes the character's own. */
export interface TtsRequest extends Partial<VoiceChoice> {
  text: string
  charge?: true
  kind?: 'safety' | 'history'
  /** Names one turn of a call, whose speech is billed together. */
  voice_session?: string
}

/** The header `X-TTS-Source` of speech in a cloned voice. */
export const CLONED_SPEECH = 'voiceclone'

/** The `code` of the answer to a recording when the service has no recognition engine. */
export const NO_RECOGNITION = 'no_recognition'

/** A reply becomes a voice message only up to this length. */
export const LONGEST_VOICE_REPLY = 80

/** Up to this length, reading a reply aloud is charged once. */
export const LONGEST_READING = 500

/** The most characters that are spoken in one turn of a call. */
export const LONGEST_CALL_TURN = 600

/** The `client_msg_id` of a call turn begins with this. */
export const CALL_TURN_PREFIX = 'v-'

/** One line of `POST /api/chat/<slug>/stream_voice`. */
export type VoiceStreamEvent =
  { type: 'content'; content: string } | { type: 'done' } | { type: 'error'; error: string }
