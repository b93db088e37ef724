/*
 * Loads the public voices, keeps the user's shelf in step with them, and lets the user withdraw or
 * delete a voice. Each load replaces `items` as a whole, and `visible` and `published` are derived
 * from it. It loads once on creation, again after a successful change, and repeatedly while a
 * voice is being generated.
 */
import { computed, onScopeDispose, reactive, ref, shallowRef } from 'vue'
import type { PublicVoice } from '../../../../contract/chat/publicVoice.ts'
import { useEvery } from '../../../kit/useEvery.ts'
import { askConfirm, showToast } from '../../../shell/notices/notices.ts'
import { Refusal } from '../../../shell/requests/replies.ts'
import { sentSurely } from '../../../shell/requests/sentSurely.ts'
import { useWrite } from '../../../shell/requests/useWrite.ts'
import { creatorName } from '../creator.ts'
import type { Shelf } from '../mine/useShelf.ts'
import { reasonOf, studioClient, toastAfter } from '../studioClient.ts'
import { type BrowseFilters, visibleVoices } from './catalogue.ts'

const POLL_MS = 5000

/** The public voices, and what the user can do to their own among them. */
export function useCatalogue(shelf: Shelf) {
  const items = shallowRef<PublicVoice[]>([])
  const isLoading = ref(false)
  const errorText = ref('')
  const filters = reactive<BrowseFilters>({ search: '', isHotFirst: false, isMineOnly: false, type: 'all' })
  const { write } = useWrite()
  // Requests can outlive the page, so code that has awaited something checks this flag before it
  // shows or changes anything.
  let isClosed = false
  onScopeDispose(() => {
    isClosed = true
  })

  /** Never rejects. */
  async function loadVoiceCatalogue() {
    isLoading.value = true
    errorText.value = ''
    try {
      const catalogue = await studioClient.catalogue()
      items.value = catalogue.items
      // Comes before the deletions because `dropSlot` saves the shelf together with its unlocked
      // count, which should already be the new one.
      shelf.takeBoughtSlots(catalogue.unlocked_slots)
      // Ids that aren't on the shelf are skipped, as each `dropSlot` writes the whole shelf to
      // storage.
      for (const id of catalogue.deleted) if (shelf.slotWith(id)) shelf.dropSlot(id)
    } catch (failure) {
      errorText.value = reasonOf(failure)
      // A refusal appears only as `errorText`. The toast is for other failures, and not after the
      // page has closed.
      if (!(failure instanceof Refusal) && !isClosed)
        showToast(`连不上声音服务器：${errorText.value}`, 'error')
    } finally {
      isLoading.value = false
    }
  }

  async function unpublishVoice({ id, type, name }: PublicVoice) {
    if (!(await askConfirm(`确定下架「${name}」吗？下架后别人看不到了，但不会删除`))) return
    if (!(await write(() => studioClient.unpublish(id, type, creatorName()), toastAfter('下架失败'), id)))
      return
    showToast(`✅ 已下架「${name}」`, 'success')
    await loadVoiceCatalogue()
  }

  async function deleteVoice({ id, name }: PublicVoice) {
    if (!(await askConfirm(`确定彻底删除「${name}」吗？将同时删除音频，不可恢复！`, { danger: true }))) return
    // Tells from a fresh catalogue whether the voice is gone, for when the answer to the removal
    // itself isn't enough.
    const isGone = async () => (await studioClient.catalogue()).items.every((voice) => voice.id !== id)
    if (!(await write(() => sentSurely(studioClient.remove(id), isGone), toastAfter('删除失败'), id))) return
    showToast(`🗑 已彻底删除「${name}」`, 'success')
    shelf.dropSlot(id)
    await loadVoiceCatalogue()
  }

  void loadVoiceCatalogue()
  useEvery(POLL_MS, () => {
    if (items.value.some(({ status }) => status === 'generating')) void loadVoiceCatalogue()
  })

  return {
    items,
    isLoading,
    errorText,
    filters,
    visible: computed(() => visibleVoices(items.value, filters)),
    published: computed(() => items.value.filter(({ is_mine }) => is_mine)),
    // A function, so that callers such as the cloning loop read the current value and not a copy
    // made at creation.
    isClosed: () => isClosed,
    loadVoiceCatalogue,
    unpublishVoice,
    deleteVoice,
  }
}

export type Catalogue = ReturnType<typeof useCatalogue>
