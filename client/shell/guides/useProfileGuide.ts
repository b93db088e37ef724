/*
 * Runs the short profile form: it fills the form from the cached and then the stored profile,
 * checks and saves it, and marks the first launch as over. Saving goes to '/api/user/profile'
 * first, whose failure keeps the form open, and then to the account, whose failure is only logged.
 * Saving and skipping both end in `finish`, which calls `close`.
 */
import { onMounted, reactive, ref } from 'vue'
import { optionalText, recordOf, textOf } from '../../../contract/fields.ts'
import { trackEdits } from '../../kit/edits.ts'
import { failureText } from '../requests/replies.ts'
import { checked } from '../requests/requestTable.ts'
import { changeSettings } from '../settings.ts'
import { cachedProfile, changeCachedProfile } from '../stores/profileCache.ts'
import { userStore } from '../stores/userStore.ts'

declare global {
  interface Window {
    __updateUserProfile?: (name: string, avatarUrl: string) => void
  }
}

const profileClient = {
  readAccount: checked(
    (reply) => recordOf(recordOf(reply).profile),
    () => ['GET', '/api/server/profile'],
  ),
  saveLocal: checked(recordOf, (fields: object) => ['sets', 'PUT', '/api/user/profile', fields]),
  saveAccount: checked(recordOf, (fields: object) => ['sets', 'POST', '/api/server/profile', fields]),
}

/** The form that a new user is offered once. Saved or skipped, it doesn't come again. */
export function useProfileGuide(close: () => void) {
  const form = reactive({ name: textOf(cachedProfile().nickname), gender: '', age: '' })
  const error = ref('')
  const isSaving = ref(false)

  const edits = trackEdits(form)
  // The starting point for telling edits from untouched fields, so that a later read can replace
  // the latter. Age is left out because readStored never brings one.
  edits.saved({ name: form.name, gender: '' })

  async function readStored() {
    const profile = await profileClient.readAccount().catch(() => undefined) // The form stays as it is
    const name = textOf(profile?.nickname) || textOf(profile?.name)
    const gender = textOf(profile?.gender)
    // Empty stored values are left out, so they can't blank a field.
    edits.read({ ...(name && { name }), ...(gender && { gender }) })
  }
  onMounted(readStored)

  async function finish() {
    isSaving.value = true
    // A failure is swallowed so that the form closes all the same.
    await changeSettings((settings) => ({ ...settings, first_launch: false })).catch(() => {}) // At worst it asks again
    close()
    isSaving.value = false
  }

  async function save() {
    error.value = ''
    // Number('') is 0, which would be refused, so an empty age is told apart first.
    const age = form.age === '' ? undefined : Number(form.age)
    // Written as a negation to catch NaN: 'abc' fails both comparisons and is refused, while `age
    // < 1 || age > 120` would let it through.
    if (age !== undefined && !(age >= 1 && age <= 120)) {
      error.value = '年龄需在 1-120 之间'
      return
    }

    isSaving.value = true
    // Has to come before the fields are read below, or an outdated name would be sent back over
    // the newer one.
    await readStored() // The form may have been open since before another device saved it
    const name = optionalText(form.name.trim())
    const gender = optionalText(form.gender)
    // An age of 0 was refused above, so a falsy age here means none was given.
    if (name || gender || age) {
      try {
        await profileClient.saveLocal({ name, gender, age })
      } catch (failure) {
        error.value = `保存失败: ${failureText(failure, '网络错误')}`
        isSaving.value = false
        return
      }
      await profileClient
        .saveAccount({ nickname: name, gender, age })
        .catch((failure) => console.warn('资料未同步到账号', failure))
    }
    changeCachedProfile(name ? { nickname: name } : {})
    if (name) {
      userStore.username = name
      // The time makes each address new, so the browser doesn't show a picture cached under an
      // earlier one.
      window.__updateUserProfile?.(name, `/api/user/avatar?t=${Date.now()}`)
    }
    // Reached with an empty form too, which then only clears the flag.
    await finish()
  }

  return { form, error, isSaving, save, skip: finish }
}
