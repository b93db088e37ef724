/*
 * Keeps the avatar of the open character until a save stores it. `form.avatar` holds either typed
 * text or the mark `UPLOADED`, while the picture itself waits in `cropped`, whether it was cropped
 * by hand or drawn by the service. `uploadPending` sends that picture and then shows the stored
 * one. Slow requests remember the slug or picture they began with and drop their result when it
 * has changed since.
 */
import { computed, onScopeDispose, type Ref, reactive, ref, shallowRef, watch } from 'vue'
import { optionalText, recordOf, textOf } from '../../../contract/fields.ts'
import { showToast } from '../../shell/notices/notices.ts'
import { failureText, isRefusal } from '../../shell/requests/replies.ts'
import { avatarOf, avatarPath, UPLOADED } from '../shared/skillAvatar.ts'
import { editorClient } from './editorClient.ts'
import type { SkillForm } from './skillForm.ts'

declare global {
  interface Window {
    /** The pending avatar between picking and saving: first the picked file, then the cropped picture. */
    avatarFile?: Blob
  }
}

/** An object address that follows `blob` and is released with it. */
function useObjectAddress(blob: Ref<Blob | undefined>) {
  const address = ref('')
  // The cleanup runs before the next change and when the scope ends, so each made address is
  // released once. The sync flush keeps the address in step with the blob, with no moment in which
  // a released one is still shown.
  watch(
    blob,
    (current, _before, onCleanup) => {
      const made = current ? URL.createObjectURL(current) : ''
      address.value = made
      if (made) onCleanup(() => URL.revokeObjectURL(made))
    },
    { flush: 'sync' },
  )
  return address
}

/** The avatar of the open character: typed, cropped or generated. The latest choice wins. */
export function useAvatarDraft(slug: Ref<string>, form: SkillForm) {
  const storedAddress = ref('')
  const picked = shallowRef<Blob>()
  const cropped = shallowRef<Blob>()
  const cropSource = useObjectAddress(picked)
  const preview = useObjectAddress(cropped)
  const isGenerating = ref(false)

  // A waiting crop wins over the stored picture, so it is seen before it is uploaded.
  const face = computed(() =>
    form.avatar === UPLOADED
      ? { picture: preview.value || storedAddress.value, glyph: '' }
      : avatarOf(slug.value, form.avatar),
  )

  function setPending(file: Blob | undefined, crop: Blob | undefined) {
    picked.value = file
    cropped.value = crop
    if (file ?? crop) window.avatarFile = file ?? crop
    else delete window.avatarFile
  }
  const dropPending = () => setPending(undefined, undefined)
  onScopeDispose(dropPending)

  function clear() {
    storedAddress.value = ''
    dropPending()
  }

  async function load(isLatest: () => boolean) {
    try {
      const { ok } = await editorClient.probeAvatar(slug.value)
      // The time makes the address a new one, so the browser doesn't show a cached older picture.
      if (ok && isLatest()) storedAddress.value = `${avatarPath(slug.value)}?t=${Date.now()}`
    } catch {
      if (isLatest()) showToast('加载头像失败', 'error')
    }
  }

  function confirmCrop(picture: Blob) {
    setPending(undefined, picture)
    form.avatar = UPLOADED
  }

  function type(text: string) {
    dropPending()
    form.avatar = text
  }

  /** Rejects when the service refuses the picture, which then stays pending. */
  async function uploadPending() {
    // Kept to tell after the upload whether this picture is still the wanted one.
    const picture = cropped.value
    if (!picture) return
    const response = await editorClient.uploadAvatar(slug.value, picture)
    // A body that is not JSON must not throw here, so that the status can still decide.
    const reply: unknown = await response.json().catch(() => undefined)
    if (!response.ok || isRefusal(reply))
      throw new Error(optionalText(recordOf(reply).error) ?? '头像上传失败')
    if (cropped.value !== picture) return // Replaced during the upload
    storedAddress.value = `${avatarPath(slug.value)}?t=${Date.now()}`
    // Only the crop is done with. A file picked while the upload ran stays open for cropping.
    setPending(picked.value, undefined)
  }

  /** A service that knows no drafts has already stored what it drew. */
  function showStored() {
    // Must come first: it drops a waiting crop, whose preview would otherwise hide the stored
    // picture.
    type(UPLOADED)
    storedAddress.value = `${avatarPath(slug.value)}?_t=${Date.now()}`
  }

  async function generate() {
    const owner = slug.value
    isGenerating.value = true
    try {
      const description = [form.name, form.gender].filter(Boolean).join('，')
      const { status, error, path } = recordOf(await editorClient.generateAvatar(owner, description))
      if (status === 'ok' && !path) return owner === slug.value ? showStored() : undefined
      const drawing = status === 'ok' ? await editorClient.fetchDrawing(textOf(path)) : undefined
      if (!drawing?.ok) return window.alert(optionalText(error) ?? '生成失败')
      const picture = await drawing.blob()
      // A drawing that arrives after another character was opened is thrown away.
      if (owner === slug.value) confirmCrop(picture)
    } catch (failure) {
      const text = `请求失败: ${failureText(failure, '网络错误')}`
      window.alert(text)
      showToast(text, 'error')
    } finally {
      isGenerating.value = false
    }
  }

  return reactive({
    face,
    cropSource,
    isPending: computed(() => cropped.value !== undefined),
    isGenerating,
    clear,
    load,
    pick: (file: File) => setPending(file, cropped.value),
    confirmCrop,
    // Drops the picked file only, so a crop confirmed earlier is pending again.
    cancelCrop: () => setPending(undefined, cropped.value),
    type,
    uploadPending,
    generate,
  })
}
