import type { VoiceSetting } from '../../../../contract/characters/agent.ts'
import { idOf, listOf, recordOf, textOf } from '../../../../contract/fields.ts'
import { deviceStorage } from '../../../kit/storage.ts'
import { apiClient } from '../../../shell/requests/apiClient.ts'
import { isRefusal, judgeReply, Refusal } from '../../../shell/requests/replies.ts'
import { at } from '../../../shell/requests/requestTable.ts'
import { sendOnce } from '../../../shell/requests/send.ts'
import { agentStore } from '../../../shell/stores/agentStore.ts'
import { findSpeaker } from '../../voice/speakerVoice.ts'

/** Where earlier versions kept the user's characters. */
const LEGACY_CHARACTERS = 'wx_my_agents'

export const legacyCharacters = () => listOf(deviceStorage.json(LEGACY_CHARACTERS))

const sourceOfType = new Map([
  ['voice_design', 'mimo-voicedesign'],
  ['clone', 'mimo-clone'],
])

export const toVoiceSetting = (voice: { id: string; type: string; name?: string }): VoiceSetting => ({
  source: sourceOfType.get(voice.type) ?? 'mimo-preset',
  voice_id: voice.id,
  ...(voice.name ? { name: voice.name } : {}),
})

/** The id of the voice that a character has chosen; empty when it has none. */
export const chosenVoiceId = (key: string) =>
  [agentStore.agents, legacyCharacters()]
    .map((records) => idOf(recordOf(findSpeaker(records, key)?.voice).voice_id))
    .find(Boolean) ?? ''

/** The voice of a skill, whose record only the service has. */
export async function skillVoice(key: string) {
  const meta = recordOf(await apiClient.getMeta(key).catch(() => undefined))
  const { voice_id, name } = recordOf(meta.voice)
  return { id: idOf(voice_id), name: textOf(name) }
}

/** True when the service has a skill under this key and took the voice. Rejects for a voice that was deleted. */
export async function saveSkillVoice(key: string, voice: VoiceSetting) {
  const response = await sendOnce(['sets', 'PATCH', at`/api/skills/${key}`, { voice }])
  const reply: unknown = await response.json().catch(() => undefined)
  if (response.status === 410) throw new Refusal(reply, response.status)
  return response.ok && !isRefusal(reply)
}

/** True when an agent took the voice: nobody speaks from a legacy record alone. Rejects when the agent can't be saved. */
export async function saveCharacterVoiceLocally(key: string, voice: VoiceSetting) {
  await agentStore.findAgent(key)
  const agent = findSpeaker(agentStore.agents, key)
  if (agent) {
    const saved = judgeReply(await agentStore.patchAgent(idOf(agent.id), { voice }), '保存角色失败')
    if (!saved.done) throw new Error(saved.text)
  }
  const legacy = legacyCharacters()
  const entry = findSpeaker(legacy, key)
  if (entry) {
    entry.voice = voice
    deviceStorage.setJson(LEGACY_CHARACTERS, legacy)
  }
  return Boolean(agent)
}
