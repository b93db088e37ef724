import type { Agent } from '../../../contract/characters/agent.ts'
import {
  MOST_TAGS,
  type PlazaRole,
  type PlazaRoleData,
  plazaTagList,
  type RoleVoice,
  roleVoiceOf,
} from '../../../contract/characters/plaza.ts'
import { recordOf, textOf } from '../../../contract/fields.ts'
import type { VoiceSlot } from '../../media/studio/voiceSlots.ts'
import { plazaAssetUrl } from '../data/roles.ts'

export const ATTACHED_VOICE_HINT = '下载该角色的用户开启声音时，默认播报此声音；留空则不带声音。'

export interface PlazaPublishForm {
  name: string
  intro: string
  tagsStr: string
  collection: string
  setting: string
  appearance: string
  backstory: string
  /** This and the chat background: a data URL, an address, or empty. */
  background: string
  chatBackground: string
  /** Empty without an attached voice. */
  attachVoiceId: string
  attachVoiceName: string
  attachVoiceSource: string
}

export const voiceFields = (voice?: RoleVoice) => ({
  attachVoiceId: voice?.id ?? '',
  attachVoiceName: voice?.name ?? '',
  attachVoiceSource: voice?.source ?? '',
})

export const voiceOfForm = (form: PlazaPublishForm): RoleVoice | undefined =>
  form.attachVoiceId
    ? { id: form.attachVoiceId, name: form.attachVoiceName, source: form.attachVoiceSource || 'preset' }
    : undefined

/** The fields of `fresh` that may replace the form's: those the user hasn't changed since it was `filled`. */
export function untouchedFields(form: PlazaPublishForm, filled: PlazaPublishForm, fresh: PlazaPublishForm) {
  const isUntouched = (field: keyof PlazaPublishForm) => form[field] === filled[field]
  return Object.fromEntries(
    Object.entries(fresh).filter(([field]) =>
      // A voice's three fields change together
      isUntouched(field.startsWith('attachVoice') ? 'attachVoiceId' : (field as keyof PlazaPublishForm)),
    ),
  )
}

/** Of chat backgrounds only the user's own pictures are published, so no other may stand in the preview. */
export function publishedChatBackground(stored: unknown) {
  const address = textOf(stored)
  return address.startsWith('data:') ? address : ''
}

export function formOfCharacter(character: Agent): PlazaPublishForm {
  const { name, setting = '', appearance = '', backstory = '', chatBackground = '' } = character
  return {
    name,
    intro: setting || backstory,
    tagsStr: plazaTagList(character).join(', '),
    collection: '',
    setting,
    appearance,
    backstory,
    background: chatBackground || textOf(recordOf(character).background),
    chatBackground: publishedChatBackground(chatBackground),
    ...voiceFields(),
  }
}

/** The form for editing a role: what is public of it now. */
export function formOfRole(role: PlazaRole, data: PlazaRoleData): PlazaPublishForm {
  return {
    name: role.name,
    intro: role.intro,
    tagsStr: role.tags.join(', '),
    collection: role.collection,
    setting: data.setting ?? '',
    appearance: data.appearance ?? '',
    backstory: data.backstory ?? '',
    background: plazaAssetUrl(data.background || role.background),
    chatBackground: plazaAssetUrl(data.chat_background || role.chat_background),
    ...voiceFields(attachedVoiceOf(role, data)),
  }
}

function attachedVoiceOf(role: PlazaRole, { voice: inFile }: PlazaRoleData) {
  const whole = roleVoiceOf(role.voice)
  const short = roleVoiceOf(role.attach_voice)
  // The short form doesn't say what kind of voice it is
  return whole ?? (short && short.id !== inFile?.id ? short : (inFile ?? undefined))
}

export const characterOfRole = (role: PlazaRole, data: PlazaRoleData): Agent => ({
  id: role.id,
  name: role.name,
  avatarImage: plazaAssetUrl(role.avatar),
  tags: role.tags,
  setting: data.setting,
  appearance: data.appearance,
  backstory: data.backstory,
  gender: data.gender || role.gender,
  identity: data.identity || role.identity,
  age: data.age || role.age,
  talkativeness: data.talkativeness,
  image_sharing: data.image_sharing,
})

export const tagsOfForm = ({ tagsStr }: Pick<PlazaPublishForm, 'tagsStr'>) =>
  plazaTagList({ tags: tagsStr.split(/[,，]/) }).slice(0, MOST_TAGS)

export function voiceOfSlot({ id, name, type, voiceType }: VoiceSlot): RoleVoice {
  const kinds = [voiceType, type]
  if (kinds.includes('voice_design')) return { id, name, source: 'voicedesign' }
  return { id, name, source: kinds.includes('clone') ? 'clone' : 'preset' }
}
