import { computed, onMounted, reactive, ref } from 'vue'
import { numberOf, recordOf, textOf } from '../../../contract/fields.ts'
import { trackEdits } from '../../kit/edits.ts'
import { useUnsaved } from '../../kit/unsaved.ts'
import { showToast } from '../../shell/notices/notices.ts'
import { Refusal } from '../../shell/requests/replies.ts'
import { cacheGet, cachePut } from '../../shell/stores/answerCache.ts'
import { userAvatarUrl, userStore } from '../../shell/stores/userStore.ts'
import {
  emptyProfile,
  fetchLocalProfile,
  type ProfileChange,
  type ProfileForm,
  profileClient,
} from '../profileRecord.ts'
import { sendAvatar, useCover } from '../userPictures.ts'

/** The profile copy kept with the account (the mirror). Its empty fields are ignored, except for the bio. */
async function fetchMirror(): Promise<ProfileChange> {
  const reply = recordOf(await profileClient.readMirror().catch(() => undefined))
  const { nickname, name, gender, bio, birthday, age } = reply.success
    ? recordOf(reply.profile)
    : recordOf(null)
  const filled = Object.entries({
    name: textOf(nickname) || textOf(name),
    gender: textOf(gender),
    birthday: textOf(birthday),
    age: numberOf(age, 0),
  }).filter(([, value]) => value)
  return { ...Object.fromEntries(filled), ...(bio !== undefined && { bio: textOf(bio) }) }
}

export function useProfile() {
  const form = reactive(emptyProfile())
  const avatarPicture = ref('')
  const isSaving = ref(false)
  const { cover, loadCover, uploadCover } = useCover()
  const displayName = computed(() => form.name.trim() || '未命名')
  const edits = trackEdits(form)
  useUnsaved(edits.hasChanges, isSaving)
  let isRead = false
  /** A change came while a save was running, so another save follows it. */
  let isSavePending = false

  onMounted(async () => {
    edits.read(await fetchMirror())
    const local = await fetchLocalProfile()
    isRead = local !== undefined
    edits.read(local ?? {})
    avatarPicture.value = userAvatarUrl(form.avatar)
    await loadCover()
  })

  function tellOtherScreens(saved: Partial<ProfileForm>) {
    const hasName = saved.name !== undefined
    if (hasName) userStore.username = displayName.value
    // The entry also holds the phone number, by which other screens know the author
    const kept = recordOf(cacheGet('user_profile', Infinity))
    cachePut('user_profile', { ...kept, ...saved, ...(hasName && { nickname: saved.name }) })
  }

  /** Applies the change and saves: the local record first, then the account's mirror. False when it isn't kept yet. */
  async function saveProfile(change: ProfileChange): Promise<boolean> {
    edits.edit(change)
    isSavePending = isSaving.value
    if (isSavePending) return false
    isSaving.value = true
    const changes = edits.changes()
    // Before the record is read, the form's other fields are blanks that would overwrite what is stored
    const { name, gender, avatar, bio, age, birthday }: ProfileChange = isRead ? { ...form } : changes
    const mirrored = { name, gender, bio, age, birthday, changed: Object.keys(changes) }
    let isSaved = false
    try {
      await profileClient.save({ ...mirrored, avatar })
      edits.saved(changes)
      isSaved = true
      // If this fails, the next save of the field updates the mirror
      await profileClient.saveMirror({ nickname: name, ...mirrored }).catch(() => {})
      tellOtherScreens(changes)
      showToast('已保存', 'success')
    } catch (failure) {
      if (!(failure instanceof Refusal)) edits.leftUnanswered(changes)
      showToast('保存失败，请稍后再试', 'error')
    } finally {
      isSaving.value = false
    }
    return isSavePending ? saveProfile({}) : isSaved
  }

  async function uploadUserAvatar(file: File) {
    if (!(await sendAvatar(file))) return
    avatarPicture.value = userAvatarUrl('__img__')
    userStore.avatarUrl = avatarPicture.value
    if (await saveProfile({ avatar: '__img__' })) showToast('头像已更新', 'success')
  }

  return { form, displayName, avatarPicture, cover, isSaving, saveProfile, uploadUserAvatar, uploadCover }
}
