/*
 * Publishes designed voices, both for the design tab and for drafts on the shelf. `publishVoice`
 * does the shared part: it asks for consent, completes the profile, sends the voice and reports a
 * failure itself. Callers only test whether they got an id, and then update the shelf and reload
 * the catalogue.
 */
import { reactive } from 'vue'
import { LONGEST_VOICE_NAME } from '../../../../contract/chat/publicVoice.ts'
import { showToast } from '../../../shell/notices/notices.ts'
import { perhapsPublicText } from '../../../shell/requests/replies.ts'
import type { Catalogue } from '../browse/useCatalogue.ts'
import { agreesToPublish, creatorName, fetchProfilePhone } from '../creator.ts'
import { studioClient, toastAfter } from '../studioClient.ts'
import type { VoiceSlot } from '../voiceSlots.ts'
import type { Shelf } from './useShelf.ts'

interface PublishForm {
  isOpen: boolean
  isBusy: boolean
  name: string
}

/** Publishes a designed voice under the form's name. Gives its new id; nothing when declined or failed. */
export async function publishVoice(
  form: PublishForm,
  texts: { intro: string; desc: string },
  failed: string,
) {
  if (form.isBusy || !(await agreesToPublish())) return
  form.isBusy = true
  try {
    // Has to finish before `creatorName` is read below, since it may put the phone number into the
    // profile that the name is taken from.
    await fetchProfilePhone()
    const name = form.name.trim().slice(0, LONGEST_VOICE_NAME)
    if (!name) {
      showToast('请填写音色名字', 'error')
      return
    }
    const id = await studioClient.publish({ name, creator: creatorName(), ...texts })
    // Closed only on success. After a failure or an empty name the form stays open with what was
    // typed.
    form.isOpen = false
    return id
  } catch (failure) {
    const perhapsPublic = perhapsPublicText(failure)
    if (perhapsPublic) showToast(perhapsPublic, 'error')
    else toastAfter(failed)(failure)
    return
  } finally {
    // Also runs after the early return for a missing name, so the form can't stay busy.
    form.isBusy = false
  }
}

/** Publishing a draft from the shelf. */
export function useDraftUpload(shelf: Shelf, catalogue: Catalogue) {
  const form = reactive({
    isOpen: false,
    isBusy: false,
    name: '',
    intro: '',
    draft: undefined as VoiceSlot | undefined,
  })

  function open(draft: VoiceSlot) {
    if ([draft.voiceType, draft.type].includes('clone')) return showToast('暂不支持该类型上传', 'info')
    Object.assign(form, { isOpen: true, draft, name: draft.name || '我的声音', intro: draft.intro })
  }

  async function confirm() {
    const { draft, intro } = form
    if (!draft) return
    // A draft without a description uses its intro for both texts. In the other direction, an
    // empty intro is filled from the description.
    const desc = draft.desc ?? intro
    const id = await publishVoice(form, { intro: intro || desc, desc }, '上传失败')
    if (!id) return
    shelf.markPublished(draft.id, id)
    showToast('✅ 已上传到声音广场', 'success')
    await catalogue.loadVoiceCatalogue()
  }

  return { form, open, confirm }
}
