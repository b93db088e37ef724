/*
 * Gets voice previews from the speech cache first and from the service otherwise, keeping new ones
 * under the same `pv:` key. Replies that aren't audio stay out of the cache, so a later call asks
 * again.
 */
import { type PresetVoice, previewSentence } from '../../../contract/chat/publicVoice.ts'
import { apiClient } from '../../shell/requests/apiClient.ts'
import { ttsCacheGet, ttsCachePut } from '../../shell/stores/speechCache.ts'
import { isAudio } from '../voice/isAudio.ts'

export const previewKey = (id: string) => `pv:${id}`

/** The preview of a designed or cloned voice; its address when the service gave no audio. */
export async function ownVoicePreview(id: string): Promise<Blob | string> {
  const cached = await ttsCacheGet(previewKey(id))
  if (cached) return cached
  const address = apiClient.mimoPreviewUrl(id)
  const response = await fetch(address)
  const audio = response.ok && (await response.blob())
  if (!audio || !isAudio(audio)) return address
  // Not awaited, so the preview can play before it is stored.
  void ttsCachePut(previewKey(id), audio)
  return audio
}

/**
 * Resolves with undefined both when synthesis rejects and when the reply isn't audio.
 */
export async function presetPreview({ id, name }: Pick<PresetVoice, 'id' | 'name'>) {
  const cached = await ttsCacheGet(previewKey(id))
  if (cached) return cached
  const audio = await apiClient.mimoSpeak(previewSentence(name), 'preset', id).catch(() => undefined)
  if (!audio || !isAudio(audio)) return
  void ttsCachePut(previewKey(id), audio)
  return audio
}
