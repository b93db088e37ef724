/*
 * Converts a plaza role into the forms used for the user's own things: an agent record and, for a
 * cloned or designed voice, an entry for the voice slots. Saving either one is left to the caller.
 */
import type { Agent, VoiceSetting } from '../../../contract/characters/agent.ts'
import type { PlazaRole, PlazaRoleData, RoleVoice } from '../../../contract/characters/plaza.ts'
import type { VoiceSlot } from '../../media/studio/voiceSlots.ts'
import { plazaAssetUrl } from '../data/roles.ts'

/**
 * Accepts the source with or without its prefix: 'clone' and 'mimo-clone' both give 'mimo-clone'.
 * Anything other than a clone or a designed voice becomes 'mimo-preset'.
 */
function voiceSettingOf({ id, name, source }: RoleVoice): VoiceSetting {
  const kind = source.replace(/^mimo-/, '')
  return {
    source: `mimo-${kind === 'voicedesign' || kind === 'clone' ? kind : 'preset'}`,
    voice_id: id,
    name,
  }
}

/** The user's own copy of a role. `data` has passed `plazaRoleDataOf`, so it holds no field that names a character. */
export function agentFromRole(
  role: PlazaRole,
  { voice, background: _cover, ...data }: PlazaRoleData = {},
): Agent {
  const record = {
    emoji: '🤖',
    gender: 'other',
    identity: '',
    age: '',
    tags: role.tags,
    appearance: '',
    backstory: '',
    setting: '',
    talkativeness: 0.5,
    image_sharing: 'passive',
    referenceImage: null,
    avatarImage: plazaAssetUrl(role.avatar.trim()),
    chatBackground: plazaAssetUrl(data.chat_background || role.chat_background),
    version: 1,
    created_at: new Date().toISOString(),
  }
  // The order decides: the role's data overrides the defaults above, and id, name and voice come
  // last so that the data can't replace them.
  return { ...record, ...data, id: role.id, name: role.name, voice: voice ? voiceSettingOf(voice) : null }
}

/** Undefined for a preset voice, which everybody has. */
export function roleVoiceSlot(
  { source, voice_id, name }: VoiceSetting,
  roleName: string,
): VoiceSlot | undefined {
  if (source !== 'mimo-clone' && source !== 'mimo-voicedesign') return
  // The slots spell the designed type with an underscore, unlike the source.
  const type = source === 'mimo-clone' ? 'clone' : 'voice_design'
  return {
    id: voice_id,
    name: (name || `${roleName}的声音`).slice(0, 20),
    intro: `${roleName} 角色音色`,
    type,
    voiceType: type,
    localOnly: false,
  }
}
