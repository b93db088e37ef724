import { type InjectionKey, provide, reactive, ref } from 'vue'
import { recordOf, textOf } from '../../../contract/fields.ts'
import type { ImageSharing } from '../../../contract/skill.ts'
import { injected } from '../../kit/injected.ts'
import { useLatest } from '../../kit/useLatest.ts'
import { showToast } from '../../shell/notices/notices.ts'
import { apiClient } from '../../shell/requests/apiClient.ts'
import { failureText } from '../../shell/requests/replies.ts'
import { isHiddenAgent } from '../../shell/stores/agentStore.ts'
import { editorClient } from './editorClient.ts'
import { emptyForm, fieldsOfMeta, type LongText, longTexts } from './skillForm.ts'
import { useAvatarDraft } from './useAvatarDraft.ts'
import { useEditorPictures } from './useEditorPictures.ts'

const readers = { persona: apiClient.getPersona, memory: apiClient.getMemory }

/** The open character of the editor. The cards of the form get it by `useOpenSkill`. */
export function useSkillEditor() {
  /** Empty while the list of characters is shown. */
  const slug = ref('')
  const form = reactive(emptyForm())
  /** A save before the record was read would write empty fields over it. */
  const isRead = ref(false)
  const isSaving = ref(false)
  const outcome = ref<{ text: string; isDone: boolean }>()
  const avatar = useAvatarDraft(slug, form)
  const { pictures, portrait } = useEditorPictures(slug)
  const opening = useLatest()
  /** The long texts known to be stored. Only those are sent when empty: an unread text must not be wiped. */
  let storedTexts = new Set<LongText>()

  function startOver(key: string) {
    opening.cancel()
    slug.value = key
    Object.assign(form, emptyForm())
    isRead.value = false
    outcome.value = undefined
    storedTexts = new Set()
    avatar.clear()
    portrait.clear()
  }

  async function readLongText(field: LongText, isLatest: () => boolean) {
    const reply = await readers[field](slug.value).catch(() => undefined) // The field stays empty
    const content = textOf(recordOf(reply).content)
    if (!content || !isLatest()) return
    form[field] = content
    storedTexts.add(field)
  }

  /** An empty or hidden slug leads to the list. */
  async function open(key: string) {
    startOver(isHiddenAgent(key) ? '' : key)
    if (!slug.value) return
    const isLatest = opening.begin()
    try {
      const fields = fieldsOfMeta(await apiClient.getMeta(key), key)
      if (!isLatest()) return
      Object.assign(form, fields)
      isRead.value = fields !== undefined
    } catch (failure) {
      if (isLatest()) showToast(`加载角色信息失败: ${failureText(failure, '网络错误')}`, 'error')
      return
    }
    for (const field of longTexts) if (isLatest()) await readLongText(field, isLatest)
    if (isLatest()) await avatar.load(isLatest)
    if (isLatest()) await portrait.load()
  }

  async function save() {
    if (isSaving.value || !isRead.value) return
    // Taken now, since another character may be opened while the requests run
    const [owner, stored] = [slug.value, storedTexts]
    const { persona, memory, ...fields } = form
    const texts = { persona, memory }
    outcome.value = undefined
    isSaving.value = true
    try {
      await avatar.uploadPending()
      await editorClient.update(owner, fields)
      for (const field of longTexts.filter((name) => texts[name] || stored.has(name))) {
        await editorClient.update(owner, { [field]: texts[field] })
        if (texts[field]) stored.add(field)
        else stored.delete(field)
      }
      if (owner === slug.value) outcome.value = { text: '保存成功', isDone: true }
    } catch (failure) {
      const text = `保存失败：${failureText(failure, '保存失败')}`
      if (owner === slug.value) outcome.value = { text, isDone: false }
      showToast(`保存失败: ${failureText(failure, '网络错误')}`, 'error')
    } finally {
      isSaving.value = false
    }
  }

  /** Stored at once, apart from any save. */
  async function chooseImageMode(mode: ImageSharing) {
    form.image_sharing = mode
    try {
      const { status } = recordOf(await apiClient.updateImageSharing(slug.value, mode))
      if (status === 'updated') showToast('图片模式已切换', 'success')
      else showToast('保存失败', 'error')
    } catch (failure) {
      showToast(`保存失败: ${failureText(failure, '网络错误')}`, 'error')
    }
  }

  const editor = {
    slug,
    form,
    isRead,
    isSaving,
    outcome,
    avatar,
    pictures,
    portrait,
    open,
    save,
    chooseImageMode,
  }
  provide(key, editor)
  return editor
}

type SkillEditor = ReturnType<typeof useSkillEditor>

const key: InjectionKey<SkillEditor> = Symbol('skill editor')

export const useOpenSkill = (): SkillEditor => injected(key)
