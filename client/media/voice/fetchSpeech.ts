import { CLONED_SPEECH, type TtsRequest, type VoiceChoice } from '../../../contract/chat/speech.ts'
import { optionalText, recordOf, textsOf } from '../../../contract/fields.ts'
import { deviceStorage } from '../../kit/storage.ts'
import { showToast } from '../../shell/notices/notices.ts'
import { at, raw } from '../../shell/requests/requestTable.ts'
import { autoReadStore } from '../../shell/stores/autoRead.ts'
import { ttsCacheGet, ttsCacheKey, ttsCachePut } from '../../shell/stores/speechCache.ts'
import { isAudio } from './isAudio.ts'

const CLONED_SPEAKERS = 'rerev_tts_clone_slugs'

export interface Speaker {
  /** The slug or id under which the service is asked. */
  key: string
  voice: VoiceChoice
}

interface SpeechOptions {
  /** What the request carries beside text and voice. */
  fields?: Pick<TtsRequest, 'charge' | 'kind' | 'voice_session'>
  /** Without this, a speaker whose speech once came in a cloned voice bypasses the cache for good. */
  cachesClones?: boolean
  /** The toast for too few credits when the service gives no text; if unset, nothing is shown. */
  noCreditsText?: string
  /** An answer that is no longer wanted shows no toast. */
  isWanted?: () => boolean
}

/** Speech may be paid once the service has the request, so a lost answer is asked for again under the same key. */
const askForSpeech = raw(
  (speaker: string, request: TtsRequest) => ['makes', 'POST', at`/api/chat/${speaker}/tts`, request],
  { timeout: 25_000, retries: 1 },
)

const clonedSpeakers = () => textsOf(deviceStorage.json(CLONED_SPEAKERS))

/** The speech of one text, from the cache or the service; undefined when there is none. It never rejects. */
export async function fetchSpeech(
  { key, voice }: Speaker,
  text: string,
  { fields, cachesClones = false, noCreditsText, isWanted = () => true }: SpeechOptions = {},
): Promise<Blob | undefined> {
  if (!key) return
  const cacheKey = ttsCacheKey(text, voice)
  const usesCache = cachesClones || !clonedSpeakers().includes(key)
  const cached = usesCache && (await ttsCacheGet(cacheKey))
  if (cached) return cached
  if (!isWanted()) return
  try {
    const request: TtsRequest = { text, ...voice, ...fields }
    const response = await askForSpeech(key, request)
    if (noCreditsText && (response.status === 402 || response.status === 403)) {
      const { error } = recordOf(await response.json().catch(() => undefined))
      if (isWanted()) showToast(optionalText(error) ?? noCreditsText, 'error')
    }
    if (response.status === 409 && fields?.charge) void autoReadStore.hydrateFromBackend(key)
    if (!response.ok) return
    const audio = await response.blob()
    if (!isAudio(audio)) return
    if (!cachesClones && response.headers.get('X-TTS-Source') === CLONED_SPEECH) {
      deviceStorage.setJson(CLONED_SPEAKERS, [...new Set([...clonedSpeakers(), key])])
    } else if (usesCache) void ttsCachePut(cacheKey, audio)
    return audio
  } catch (failure) {
    console.warn('[speech]', failure)
    return
  }
}
