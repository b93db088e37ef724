import type { ChatTimestamp, SkillMessage } from '../../contract/chat.ts'
import { toDataUrl } from '../kit/pictures.ts'
import { apiClient } from '../shell/apiClient.ts'
import { replaceEnded } from './chatkit/markup.ts'
import { isServiceStamp } from './entries.ts'

const LONGEST_SPOKEN = 80
const SIGNS_A_SECOND = 5
/** Smaller files are too short to hold speech. */
const LEAST_BYTES = 501

/** Refusals come as a text or JSON body in place of the recording. */
export const isRecording = (body: Blob) => body.size >= LEAST_BYTES && !/^text\/|json/i.test(body.type)

/** The words of a reply that are spoken, without the tags of stickers and photos. */
const spokenText = (content: string) =>
  replaceEnded(content, /\[(?:STICKER|PHOTO)[:：][^\]]*\]/g, ']', () => '').trim()

/**
 * Has a reply spoken and saved, and answers it as a voice message. It stays as it is when it is too long or there is no
 * voice. `stamp` names it to the service when it has no stamp of the service's own.
 */
export async function makeVoiceReply<T extends SkillMessage>(
  slug: string,
  reply: T,
  kind: string,
  stamp: ChatTimestamp | undefined,
): Promise<T> {
  const text = spokenText(reply.content)
  if (!text || text.length > LONGEST_SPOKEN) return reply
  const recording = await apiClient.speakText(slug, text, kind)
  if (!isRecording(recording)) return reply
  const [, base64 = ''] = (await toDataUrl(recording)).split(',')
  const duration = Math.max(1, Math.round(text.length / SIGNS_A_SECOND))
  const saved = await apiClient.saveVoice<{ ok?: boolean; url?: string } | null>(
    slug,
    base64,
    text,
    duration,
    'audio/mpeg',
  )
  if (!saved?.ok || !saved.url) return reply
  const named = isServiceStamp(reply.ts) ? reply.ts : stamp
  if (named !== undefined) {
    apiClient.markVoice(slug, String(named), saved.url, duration, text).catch(() => {}) // The next visit tries again
  }
  return { ...reply, type: 'voice', audio: saved.url, duration, asr: text }
}
