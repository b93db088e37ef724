/*
 * Keeps an editable profile on screen and writes edits back by itself after a pause. An edit
 * changes the form and a set of pending fields, then a debounce timer puts a save into the same
 * queue that loads use, so the two don't interleave. Pending fields are laid over each loaded
 * record, and a save takes out just the values it sent. The local service is written first and the
 * mirror after it, and a failed mirror write doesn't undo the save.
 */
import { computed, reactive, ref } from 'vue'
import { recordOf, textOf } from '../../../contract/fields.ts'
import { MINUTE_MS } from '../../kit/time.ts'
import { useUnsaved } from '../../kit/unsaved.ts'
import { useBriefly } from '../../kit/useBriefly.ts'
import { useTimeout } from '../../kit/useTimeout.ts'
import { failureText } from '../../shell/requests/replies.ts'
import { cacheGet, cachePut } from '../../shell/stores/answerCache.ts'
import { cachedProfile, changeCachedProfile } from '../../shell/stores/profileCache.ts'
import { userAvatarUrl, userStore } from '../../shell/stores/userStore.ts'
import { fetchLocalProfile, profileClient } from '../profileRecord.ts'
import { pictureClient } from '../userPictures.ts'
import { gapsFilledBy, type TypedProfile, typedAge, typedProfileOf } from './profileFields.ts'

const CACHE = 'user_profile'
/**
 * Limits the early display only; the merge at the end of a load takes the entry at any age.
 */
const CACHE_MS = 5 * MINUTE_MS
const DEBOUNCE_MS = 900
const AFTER_CROP_MS = 60
const STATUS_MS = 1500
const AVATAR_MESSAGE_MS = 3000

function cacheName(name: string) {
  changeCachedProfile({ nickname: name })
  // The entry written below holds just these four fields, so the phone number is looked up first
  // and carried along.
  const phone = textOf(cachedProfile().phone) || userStore.phone || ''
  cachePut(CACHE, { nickname: name, name, phone, saved_at: Date.now() })
}

/** The profile form, which saves itself shortly after each change. */
export function useProfileForm() {
  const form = reactive(typedProfileOf({}))
  const accountName = ref('')
  const avatarPicture = ref('')
  const [avatarMessage, showAvatarMessage] = useBriefly('', AVATAR_MESSAGE_MS)
  const status = ref('')
  const isSyncing = ref(false)
  const statusTimer = useTimeout()

  /** What the user changed and the service hasn't stored yet; no load undoes it. */
  let unsaved: Partial<TypedProfile> = {}
  let hasFailed = false
  useUnsaved(() => hasFailed)
  let croppedPicture: Blob | undefined
  /** False while the form's other fields are blanks that would overwrite what is stored. */
  let isRead = false
  /** Loads and saves run one after another. */
  let queue = Promise.resolve()
  // Not a timer of the screen: the last change is saved even when the user leaves at once
  let debounce: ReturnType<typeof setTimeout> | undefined

  const inTurn = (work: () => Promise<void>) => {
    // A rejected step would make the queue skip whatever is chained after it, so work passed in
    // here has to handle its own failures.
    queue = queue.then(work)
    return queue
  }

  function showAvatar(address: string) {
    // An object URL holds its picture in memory until it is revoked, so the one being replaced is
    // released first.
    if (avatarPicture.value.startsWith('blob:')) URL.revokeObjectURL(avatarPicture.value)
    avatarPicture.value = address
  }

  function showRecord(record: unknown) {
    // Later arguments win: with a stored name "A" and a pending name "B", the form shows "B".
    Object.assign(form, typedProfileOf(record), unsaved)
    // A cropped picture that still waits for its upload keeps its preview.
    if (!croppedPicture) showAvatar(userAvatarUrl(form.avatar))
  }

  // Shows the cached copy at first, then asks the mirror and the local service. Only a local
  // record makes the form count as read; the mirror supplies the account name and fills gaps.
  async function load() {
    const cached = cacheGet(CACHE, CACHE_MS)
    if (cached && !isRead) showRecord(cached)
    // Stays false if the local record doesn't come, and later saves then send the changed fields
    // alone.
    isRead = false

    isSyncing.value = true
    const reply = recordOf(await profileClient.readMirror().catch(() => undefined))
    isSyncing.value = false
    const mirror = recordOf(reply.success && reply.profile)
    accountName.value = textOf(mirror.username) || textOf(mirror.name) || accountName.value

    const local = await fetchLocalProfile()
    if (!local) return
    const gaps = gapsFilledBy(mirror, local)
    if (Object.keys(gaps).length > 0) await profileClient.save(gaps).catch(() => {}) // The next save writes them
    showRecord({ ...local, ...gaps })
    // Other screens find the phone number in this entry
    cachePut(CACHE, { ...recordOf(cacheGet(CACHE, Infinity)), ...local, ...gaps })
    isRead = true
  }

  async function autoSaveProfile() {
    // `edit` replaces this object instead of changing it, so the reference stays a snapshot of
    // what this save covers.
    const changes = unsaved
    if (Object.keys(changes).length === 0) return // An earlier save took them along
    const picture = croppedPicture
    const {
      name,
      gender,
      avatar,
      bio,
      birthday,
      age: ageText,
    }: typeof changes = isRead ? { ...form } : changes
    // Undefined means that the age isn't part of this save, which differs from an emptied field.
    const age = ageText === undefined ? undefined : typedAge(ageText)
    const changed = Object.keys(changes)
    // A timer left from the save before would blank this save's message.
    statusTimer.stop()
    try {
      // The picture goes first: if its upload fails, the profile isn't sent either, and both stay
      // pending for the next save.
      if (picture) await pictureClient.uploadAvatar(picture)
      await profileClient.save({ name, gender, avatar, bio, age, birthday, changed })
      hasFailed = false
    } catch (failure) {
      hasFailed = true
      status.value = `❌ 保存失败: ${failureText(failure, '网络错误')}`
      return
    }
    // Keeps what was edited while the request was under way. If "A" was sent and the name is now
    // "AB", "AB" stays pending; a field equal to its snapshot drops out.
    const later = Object.entries(unsaved).filter(
      ([field, value]) => value !== changes[field as keyof TypedProfile],
    )
    unsaved = Object.fromEntries(later)
    if (croppedPicture === picture) croppedPicture = undefined
    status.value = '已自动保存'
    if (changes.avatar !== undefined) userStore.avatarUrl = userAvatarUrl(changes.avatar)
    // Reads the address that was just put into the store, so the store has to be updated before
    // this.
    if (picture && !croppedPicture) showAvatar(userStore.avatarUrl)
    if (changes.name !== undefined) userStore.username = changes.name

    isSyncing.value = true
    await profileClient
      .saveMirror({ nickname: name, name, gender, bio, age, birthday, changed })
      .catch((failure) => console.error('Server sync failed:', failure))
    isSyncing.value = false
    if (changes.name !== undefined) cacheName(changes.name)
    statusTimer.start(STATUS_MS, () => {
      status.value = ''
    })
  }

  // Shows the change at once and restarts the countdown, so fast typing ends in one save 900 ms
  // after the last change.
  function edit(change: Partial<TypedProfile>, delay = DEBOUNCE_MS) {
    Object.assign(form, change)
    unsaved = { ...unsaved, ...change }
    clearTimeout(debounce)
    debounce = setTimeout(() => inTurn(autoSaveProfile), delay)
  }

  // The blob has to be in place before `edit` schedules the save that uploads it. The profile
  // record itself gets only the marker `__img__`.
  function setAvatar(picture: Blob) {
    croppedPicture = picture
    showAvatar(URL.createObjectURL(picture))
    edit({ avatar: '__img__' }, AFTER_CROP_MS)
    showAvatarMessage('✅ 头像已设置，正在自动保存…')
  }

  return {
    form,
    accountName,
    avatarPicture,
    avatarMessage,
    saveLine: computed(() => (isSyncing.value ? '⏳ 保存中…' : status.value || '资料修改后会自动保存')),
    loadProfileForm: () => inTurn(load),
    edit,
    setAvatar,
  }
}

export type ProfileFormState = ReturnType<typeof useProfileForm>
