/*
 * Gets the sound of a line from the cache or the speech service, which may answer with a Blob that
 * holds an error instead of audio. Only a checked answer is cached and returned.
 */
import type { RoleVoice } from '../../../contract/characters/plaza.ts'
import { recordOf, textOf } from '../../../contract/fields.ts'
import { apiClient } from '../../shell/requests/apiClient.ts'
import { ttsCacheGet, ttsCacheKey, ttsCachePut } from '../../shell/stores/speechCache.ts'

const LONGEST_SPEECH = 120
const SPEECH_WAIT_MS = 10_000

async function isAudio(answer: Blob): Promise<boolean> {
  if (/^audio\/|octet-stream|mpeg|mp3/.test(answer.type.toLowerCase())) return true
  const start = new Uint8Array(await answer.slice(0, 3).arrayBuffer())
  // An MPEG audio frame starts with eleven set bits: 0xff, then a byte such as 0xfb, where 0xfb &
  // 0xe0 is 0xe0.
  const isFrame = start[0] === 0xff && ((start[1] ?? 0) & 0xe0) === 0xe0
  return isFrame || ['ID3', 'RIF'].includes(String.fromCharCode(...start))
}

async function refusalIn(answer: Blob): Promise<string> {
  try {
    return textOf(recordOf(JSON.parse(await answer.text())).error)
  } catch {
    return ''
  }
}

/** A line in a role's voice. Rejects with the text to show, or with none when the service took too long. */
export async function speechOf(line: string, { source, id }: RoleVoice): Promise<Blob> {
  // The cut comes before the key is made, so the key describes exactly the text that is spoken.
  const text = line.slice(0, LONGEST_SPEECH)
  const key = ttsCacheKey(text, { source, voice_id: id })
  const cached = await ttsCacheGet(key)
  if (cached) return cached

  let timer: ReturnType<typeof setTimeout> | undefined
  // The error has no message, which lets the caller tell a timeout from a refusal.
  const tooLate = new Promise<never>((_resolve, reject) => {
    timer = setTimeout(() => reject(new Error()), SPEECH_WAIT_MS)
  })
  // The race does not cancel the request; a late answer is merely ignored and not cached.
  const answer = await Promise.race([apiClient.mimoSpeak(text, source, id), tooLate]).finally(() =>
    clearTimeout(timer),
  )
  if (!(await isAudio(answer))) throw new Error((await refusalIn(answer)) || '合成失败，请稍后重试')
  // Not awaited, so the sound need not wait for the cache.
  if (answer.size > 0) void ttsCachePut(key, answer)
  return answer
}
