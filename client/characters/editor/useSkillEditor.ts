/*
 * Holds the state of one open character and moves it between the form and the service. `open`
 * resets everything, then reads the basic fields, the long texts, the avatar and the portrait in
 * turn, and gives up as soon as another character is opened. `save` uploads a pending avatar, then
 * sends the basic fields and each long text as separate updates. `edits` knows what was read and
 * what was changed since, and so decides what is sent and how texts are merged. The cards share
 * the returned object through provide and inject.
 */
import { type InjectionKey, provide, reactive, ref } from 'vue'
import type { ImageSharing } from '../../../contract/characters/skill.ts'
import { recordOf, textOf } from '../../../contract/fields.ts'
import { copyOf, trackEdits } from '../../kit/edits.ts'
import { injected } from '../../kit/injected.ts'
import { mayDiscard, useUnsaved } from '../../kit/unsaved.ts'
import { useLatest } from '../../kit/useLatest.ts'
import { showToast } from '../../shell/notices/notices.ts'
import { apiClient } from '../../shell/requests/apiClient.ts'
import { failureText, isRefusal, Refusal } from '../../shell/requests/replies.ts'
import { isHiddenAgent } from '../../shell/stores/agentStore.ts'
import { editorClient } from './editorClient.ts'
import { emptyForm, fieldsOfMeta, type LongText, longTexts, type SkillForm, updateOf } from './skillForm.ts'
import { useAvatarDraft } from './useAvatarDraft.ts'
import { useEditorPictures } from './useEditorPictures.ts'

/** The texts of several lines, which keep what was written into them elsewhere. */
const readers = {
  // The boundaries are part of the meta reply. They are repeated as `content` so that `storedText`
  // can treat all readers alike, and the rest is kept so that a refusal can still be recognised.
  async boundaries(slug: string) {
    const meta = recordOf(await apiClient.getMeta(slug))
    return { ...meta, content: meta.boundaries }
  },
  persona: apiClient.getPersona,
  memory: apiClient.getMemory,
}
type MergedText = keyof typeof readers
const mergedTexts = Object.keys(readers) as MergedText[]
type TextMerges = Record<MergedText, (now: string, typed: string) => string>

/** Empty when the character has no such text. */
async function storedText(slug: string, field: MergedText) {
  const reply = await readers[field](slug)
  if (isRefusal(reply)) throw new Refusal(reply)
  return textOf(recordOf(reply).content)
}

/** The open character of the editor. The cards of the form get it by `useOpenSkill`. */
export function useSkillEditor() {
  /** Empty while the list of characters is shown. */
  const slug = ref('')
  const form = reactive(emptyForm())
  const edits = trackEdits(form)
  /** The long texts that the last read didn't bring. */
  const unread = reactive(new Set<LongText>())
  const isSaving = ref(false)
  const outcome = ref<{ text: string; isDone: boolean }>()
  const avatar = useAvatarDraft(slug, form)
  const { pictures, portrait } = useEditorPictures(slug)
  const opening = useLatest()
  // A crop counts as an unsaved edit too, since it lives outside the form.
  const holdsEdits = () => edits.hasChanges() || avatar.isPending
  useUnsaved(holdsEdits, isSaving)

  // The running `open` is cancelled first, so that its late replies can't fill the form that is
  // emptied here.
  function startOver(key: string) {
    opening.cancel()
    slug.value = key
    Object.assign(form, emptyForm())
    edits.forget()
    unread.clear()
    outcome.value = undefined
    avatar.clear()
    portrait.clear()
  }

  async function readLongText(field: LongText) {
    const owner = slug.value
    unread.delete(field)
    // A refusal and a failed request both become undefined, while an empty text stays a valid
    // result. That is why the check below is against undefined and not for emptiness.
    const text = await storedText(owner, field).catch(() => undefined)
    if (owner !== slug.value) return
    if (text !== undefined) edits.read({ [field]: text })
    else unread.add(field)
  }

  /** An empty or hidden slug leads to the list. */
  async function open(key: string) {
    startOver(isHiddenAgent(key) ? '' : key)
    if (!slug.value) return
    const isLatest = opening.begin()
    try {
      const fields = fieldsOfMeta(await apiClient.getMeta(key), key)
      if (!isLatest()) return
      if (fields) edits.read(fields)
      else outcome.value = { text: '加载角色信息失败', isDone: false }
    } catch (failure) {
      if (!isLatest()) return
      const text = `加载角色信息失败: ${failureText(failure, '网络错误')}`
      outcome.value = { text, isDone: false }
      return showToast(text, 'error')
    }
    // The check is repeated before each read, because another character may be opened during any
    // of them.
    for (const field of longTexts) if (isLatest()) await readLongText(field)
    if (isLatest()) await avatar.load(isLatest)
    if (isLatest()) await portrait.load()
  }

  async function reset() {
    if (!holdsEdits() || (await mayDiscard())) await open(slug.value)
  }

  /** While the editor is open the character learns, the memory page deletes entries, and another device writes. */
  async function saveChanges(owner: string, typed: Partial<SkillForm>, whole: SkillForm, merge: TextMerges) {
    // `sent` gets the merged texts, while `typed` stays as the user left it. Both are needed after
    // the request, to tell the edits what was saved and to compare with the form.
    const sent = { ...typed }
    for (const field of mergedTexts) {
      const text = typed[field]
      // The text is read again just before sending, so lines added elsewhere since the opening are
      // kept. If this read fails, nothing is sent.
      if (text !== undefined) sent[field] = merge[field](await storedText(owner, field), text)
    }
    try {
      await editorClient.update(owner, updateOf(sent, whole))
    } catch (failure) {
      // A refusal is a clear answer. After any other failure the service may have stored the text
      // or not, and the next merge has to allow for both.
      if (!(failure instanceof Refusal) && owner === slug.value) edits.leftUnanswered(typed)
      throw failure
    }
    if (owner !== slug.value) return
    edits.saved(typed)
    // The merged text is put into the form only if the field still holds what was sent off.
    // Anything typed during the request would otherwise be lost.
    for (const field of mergedTexts)
      if (field in typed && form[field] === typed[field]) edits.read({ [field]: sent[field] })
  }

  async function save() {
    // Without a successful read the form holds only defaults, and an update of the basic fields
    // carries all ten of them.
    if (isSaving.value || !edits.isRead('name')) return
    // Taken now, since another character may be opened while the requests run
    const [owner, whole] = [slug.value, copyOf<SkillForm>(form)]
    // The long texts are taken out because `updateOf` sends a body with a long text as it is,
    // without the other fields or the `changed` list.
    const { persona, memory, ...fields } = edits.changes()
    // Made before the first request, like the copy above, so that opening another character
    // meanwhile doesn't change what the texts are merged against.
    const merge = Object.fromEntries(
      mergedTexts.map((field) => [field, edits.lineMerge(field)]),
    ) as TextMerges
    outcome.value = undefined
    isSaving.value = true
    try {
      // Comes first, so that a refused picture ends the save before `form.avatar` is stored as
      // uploaded.
      await avatar.uploadPending()
      if (Object.keys(fields).length > 0) await saveChanges(owner, fields, whole, merge)
      if (persona !== undefined) await saveChanges(owner, { persona }, whole, merge)
      if (memory !== undefined) await saveChanges(owner, { memory }, whole, merge)
      if (owner === slug.value) outcome.value = { text: '保存成功', isDone: true }
    } catch (failure) {
      const why = failureText(failure, '网络错误')
      // The outcome belongs to the form on screen, so it is left alone when another character is
      // open. The notice is shown either way.
      if (owner === slug.value) outcome.value = { text: `保存失败：${why}`, isDone: false }
      showToast(`保存失败: ${why}`, 'error')
    } finally {
      isSaving.value = false
    }
  }

  /** Stored at once, apart from any save. */
  async function chooseImageMode(mode: ImageSharing) {
    const owner = slug.value
    form.image_sharing = mode
    try {
      const { status } = recordOf(await apiClient.updateImageSharing(owner, mode))
      if (status === 'updated') {
        // Marks this one field as saved, so the next save doesn't send it as a change. Other edits
        // stay unsaved.
        if (owner === slug.value) edits.saved({ image_sharing: mode })
        showToast('图片模式已切换', 'success')
      } else showToast('保存失败', 'error')
    } catch (failure) {
      showToast(`保存失败: ${failureText(failure, '网络错误')}`, 'error')
    }
  }

  const editor = {
    slug,
    form,
    isRead: edits.isRead,
    unread,
    readLongText,
    isSaving,
    outcome,
    avatar,
    pictures,
    portrait,
    open,
    reset,
    save,
    chooseImageMode,
  }
  provide(key, editor)
  return editor
}

type SkillEditor = ReturnType<typeof useSkillEditor>

/**
 * Read only when the functions above and below are called, so it may stand after its first use.
 */
const key: InjectionKey<SkillEditor> = Symbol('skill editor')

export const useOpenSkill = (): SkillEditor => injected(key)
