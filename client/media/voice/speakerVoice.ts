import { defaultVoice, type VoiceChoice, voiceSources } from '../../../contract/chat/speech.ts'
import { idOf, listOf, oneOf, recordOf, textOf } from '../../../contract/fields.ts'
import { deviceStorage } from '../../kit/storage.ts'
import { agentStore } from '../../shell/stores/agentStore.ts'
import { activeVoiceSlot } from '../studio/voiceSlots.ts'

/** The record whose id is `key`; else the first whose id, slug or name (whichever is set first) equals it. */
export function findSpeaker(records: unknown, key: string) {
  if (!key) return
  const all = listOf(records).map(recordOf)
  return (
    all.find(({ id }) => idOf(id) === key) ??
    all.find(({ id, slug, name }) => idOf(id || slug || name) === key)
  )
}

function ownVoiceOf(character: unknown, takesOlderForm: boolean): VoiceChoice | undefined {
  const { voice, tts_style } = recordOf(character)
  const { source, voice_id, id } = recordOf(voice)
  const style = textOf(tts_style)
  const known = oneOf(source, voiceSources)
  if (known) return { source: known, voice_id: idOf(voice_id), style }
  // Published characters name their voice as { id, source } without the prefix
  if (!takesOlderForm || !id || voice_id || textOf(source).startsWith('mimo-')) return
  return { source: oneOf(`mimo-${textOf(source)}`, voiceSources) ?? 'mimo-preset', voice_id: idOf(id), style }
}

/** The voice that the user has chosen for characters without one of their own. */
function activeVoice(): VoiceChoice | undefined {
  const slot = activeVoiceSlot()
  if (!slot?.voiceType || slot.localOnly) return
  const source = slot.voiceType === 'voice_design' ? 'mimo-voicedesign' : 'mimo-clone'
  return { source, voice_id: slot.id, style: '' }
}

/** The voice of the first of these character records that has one, else the user's active voice, else the default. */
export function voiceOfFirst(characters: unknown[], { takesOlderForm = false } = {}): VoiceChoice {
  const own = characters.map((character) => ownVoiceOf(character, takesOlderForm)).find(Boolean)
  return own ?? activeVoice() ?? defaultVoice
}

/** The voice of a character by its slug or id. A skill is in neither list, so its screen passes the voice it knows. */
export const resolveTtsVoice = (key: string, skillVoice?: unknown) =>
  voiceOfFirst([
    findSpeaker(agentStore.agents, key),
    findSpeaker(deviceStorage.json('wx_my_agents'), key),
    { voice: skillVoice },
  ])
