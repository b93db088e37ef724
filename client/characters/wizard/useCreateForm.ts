/*
 * Provides the reactive form for a new character and mirrors it to the device's storage. It starts
 * from the stored draft, and each change writes the whole form back until the draft is removed
 * after saving.
 */
import { reactive, watch } from 'vue'
import { type ImageSharing, imageSharings } from '../../../contract/characters/skill.ts'
import { oneOf, optionalNumber, recordOf, textOf } from '../../../contract/fields.ts'
import { deviceStorage } from '../../kit/storage.ts'
import { tellOfLostChange } from '../../shell/notices/lostChanges.ts'
import { showToast } from '../../shell/notices/notices.ts'

const FORM_KEY = 'mi-rel-create-form'

export interface CreateForm {
  name: string
  gender: string
  age: number | null
  basic_info: string
  impression: string
  image_sharing: ImageSharing
  /** A data address, or empty. */
  avatar: string
}

function storedForm(): CreateForm {
  const parsed = deviceStorage.json(FORM_KEY)
  // Text that is there but can't be parsed is a damaged draft: the user is told, and the form
  // starts with its defaults.
  if (parsed === undefined && deviceStorage.text(FORM_KEY)) showToast('恢复表单缓存失败', 'error')
  const stored = recordOf(parsed)
  return {
    name: textOf(stored.name),
    gender: textOf(stored.gender),
    age: optionalNumber(stored.age) ?? null,
    basic_info: textOf(stored.basic_info),
    impression: textOf(stored.impression),
    image_sharing: oneOf(stored.image_sharing, imageSharings) ?? 'passive',
    avatar: textOf(stored.avatar),
  }
}

/** The basics of the new character, kept as a draft until it is saved. */
export function useCreateForm() {
  const form = reactive(storedForm())
  let leftOut = ''
  watch(form, ({ avatar }) => {
    if (deviceStorage.setJson(FORM_KEY, form)) return
    // The avatar is a whole picture as text and may be what doesn't fit, so the typed fields are
    // tried without it.
    const isRestKept = deviceStorage.setJson(FORM_KEY, { ...form, avatar: '' })
    // Tells when even the rest doesn't fit, or when this avatar hasn't been reported yet;
    // otherwise each keystroke would repeat the notice.
    if (!isRestKept || avatar !== leftOut) tellOfLostChange()
    leftOut = avatar
  })
  return form
}

/** An age may be left out. */
export const isUsableAge = (age: number | null) => age === null || (Number.isInteger(age) && age >= 0)

export const removeDraft = () => deviceStorage.remove(FORM_KEY)
