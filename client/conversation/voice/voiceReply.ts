import type { ChatTimestamp, SkillMessage } from '../../../contract/chat/chat.ts'
import { LONGEST_VOICE_REPLY } from '../../../contract/chat/speech.ts'
import { optionalText, recordOf } from '../../../contract/fields.ts'
import { base64Of } from '../../media/voice/base64.ts'
import { isAudio } from '../../media/voice/isAudio.ts'
import { apiClient } from '../../shell/requests/apiClient.ts'
import { replaceEnded } from '../chatkit/markup/markup.ts'
import { isServiceStamp } from '../entries.ts'

const CHARS_A_SECOND = 5
/** Smaller ones hold no speech. */
const LEAST_BYTES = 501

const isRecording = (body: Blob) => body.size >= LEAST_BYTES && isAudio(body)

/** The words of a reply that are spoken, without the tags of stickers and photos. */
const spokenText = (content: string) =>
  replaceEnded(content, /\[(?:STICKER|PHOTO)[:：][^\]]*\]/g, ']', () => '').trim()

export const isVoiceMessage = ({ type, audio }: SkillMessage) => type === 'voice' && Boolean(audio)

/** Keeps a recording with the service and gives its address; undefined when it was refused. */
export async function saveRecording(
  slug: string,
  base64: string,
  text: string,
  duration: number,
  mime: string,
) {
  const { ok, url } = recordOf(await apiClient.saveVoice(slug, base64, text, duration, mime))
  return ok ? optionalText(url) : undefined
}

/** Has a text spoken and saved as the voice of the message at `stamp`; undefined when there is no voice. */
export async function storeSpeech(
  slug: string,
  text: string,
  kind: string,
  stamp: ChatTimestamp | undefined,
) {
  const recording = await apiClient.speakText(slug, text, kind)
  if (!isRecording(recording)) return
  const duration = Math.max(1, Math.round(text.length / CHARS_A_SECOND))
  const audio = await saveRecording(slug, await base64Of(recording), text, duration, 'audio/mpeg')
  if (!audio) return
  if (stamp !== undefined) {
    // The next visit tries again
    apiClient.markVoice(slug, String(stamp), audio, duration, text).catch(console.warn)
  }
  return { audio, duration }
}

/**
 * Turns the reply into a stored voice message; returns it unchanged when it is too long or there is no voice. `stamp`
 * identifies it when it has no timestamp from the service.
 */
export async function makeVoiceReply<T extends SkillMessage>(
  slug: string,
  reply: T,
  kind: string,
  stamp: ChatTimestamp | undefined,
): Promise<T> {
  const text = spokenText(reply.content)
  if (!text || text.length > LONGEST_VOICE_REPLY) return reply
  const stored = await storeSpeech(slug, text, kind, isServiceStamp(reply.ts) ? reply.ts : stamp)
  return stored ? { ...reply, type: 'voice', ...stored, asr: text } : reply
}
