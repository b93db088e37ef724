import { CLONED_SPEECH, defaultVoice } from '../../../contract/chat/speech.ts'
import { engines, type Sound } from '../../engines/engines.ts'
import { speakLocally } from '../../engines/localVoice.ts'
import type { Service } from '../../service.ts'
import { voices } from '../../store/characters/voices.ts'
import { presets, type Voice } from './presets.ts'

/** The local rate that equals a speech model's speed of 1. */
const NORMAL_RATE = 215

/** A voice as a request or a character names it. */
interface NamedVoice {
  source?: string
  voice_id?: string
  style?: string
}

interface FoundVoice {
  voice: Voice
  origin: 'preset' | 'voicedesign' | typeof CLONED_SPEECH
}

/** Speech in a voice: by the configured engine, else by the local one. */
export function speaker(service: Service) {
  const models = engines(service)

  /** A voice that is unknown or was deleted speaks as the default, so that no character falls silent. */
  function findVoice({ voice_id = '' }: NamedVoice): FoundVoice {
    const made = service.store.use(voices).find(voice_id)
    if (made) return { voice: made.sound, origin: made.type === 'clone' ? CLONED_SPEECH : 'voicedesign' }
    const voice = presets.get(voice_id) ?? (presets.get(defaultVoice.voice_id) as Voice)
    return { voice, origin: 'preset' }
  }

  const speak = (account: number, text: string, voice: Voice, style = ''): Promise<Sound> =>
    models.speak({
      account,
      purpose: 'speech',
      text,
      voice: voice.modelVoice,
      style: [voice.desc, style].filter(Boolean).join('；'),
      speed: Math.round((voice.rate / NORMAL_RATE) * 100) / 100,
      timeoutMs: 24_000, // The client gives up after 25 s and must not pay for what it never hears
      fallback: () => speakLocally(text, voice),
    })

  return {
    findVoice,
    speak,
    /** The answer to a speech request. */
    async respond(account: number, text: string, named: NamedVoice) {
      const { voice, origin } = findVoice(named)
      const { bytes, type } = await speak(account, text, voice, named.style)
      return new Response(Buffer.from(bytes), { headers: { 'content-type': type, 'x-tts-source': origin } })
    },
  }
}
