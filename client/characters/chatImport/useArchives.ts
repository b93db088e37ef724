/*
 * Keeps the list of imported archives and the one that is open, and loads, extends and deletes
 * them through chatImportClient. Failed calls become undefined replies, so each method decides for
 * itself whether to report or keep quiet. The list is read once at creation and again whenever
 * load is called.
 */
import { reactive, ref, shallowRef } from 'vue'
import {
  archiveDetailOf,
  type ChatArchive,
  type ChatArchiveDetail,
  chatArchiveOf,
} from '../../../contract/characters/imports.ts'
import { listOf, recordOf, textOf } from '../../../contract/fields.ts'
import { useLatest } from '../../kit/useLatest.ts'
import { showToast } from '../../shell/notices/notices.ts'
import { chatImportClient } from './chatImportClient.ts'

/** The reply; undefined when the call failed. */
const answerOf = (call: Promise<unknown>) => call.then(recordOf, () => undefined)

export function useArchives() {
  const items = shallowRef<ChatArchive[]>([])
  const detail = shallowRef<ChatArchiveDetail>()
  const isOpen = ref(false)
  const isLoadingMore = ref(false)
  const opening = useLatest()

  /** Undefined without an answer. */
  async function listed() {
    const reply = await answerOf(chatImportClient.list())
    return reply && !reply.error ? listOf(reply.items, chatArchiveOf) : undefined
  }

  async function load() {
    // A failed read keeps the list that is shown, while an empty one that was answered replaces
    // it.
    items.value = (await listed()) ?? items.value
  }

  async function open({ id }: ChatArchive) {
    const isLatest = opening.begin()
    const reply = await answerOf(chatImportClient.detail(id))
    // Another archive was opened in the meantime, so this late answer must not replace it.
    if (!isLatest()) return
    if (!reply || reply.error) return showToast(textOf(reply?.error) || '档案读取失败', 'error')
    // The id comes from the list entry, because loadMore needs it for the next page.
    detail.value = { ...archiveDetailOf(reply), id }
    isOpen.value = true
  }

  async function loadMore() {
    const shown = detail.value
    if (!shown || isLoadingMore.value) return
    isLoadingMore.value = true
    // The number of messages shown is the offset: after 100 messages the next page starts at 100.
    const reply = await answerOf(chatImportClient.detail(shown.id, shown.messages.length))
    isLoadingMore.value = false
    // If another archive was opened during the call, detail holds another object, and these
    // messages would land in the wrong one.
    if (!reply || reply.error || detail.value !== shown) return
    // A new object, since a shallowRef doesn't notice a push into the old messages.
    detail.value = { ...shown, messages: [...shown.messages, ...archiveDetailOf(reply).messages] }
  }

  async function remove({ id, title }: ChatArchive) {
    if (!window.confirm(`删除「${title}」这份旧对话档案？`)) return
    const reply = await answerOf(chatImportClient.remove(id))
    // It may be gone all the same, by a try whose answer was lost
    const isKept = async () => (await listed())?.some((archive) => archive.id === id) ?? true
    // The list is read again only after a failure. If that read fails too, the archive counts as
    // kept.
    if ((!reply || reply.error) && (await isKept())) return showToast('删除失败', 'error')
    items.value = items.value.filter((archive) => archive.id !== id)
    showToast('已删除', 'success')
  }

  void load()
  return reactive({ items, detail, isOpen, isLoadingMore, load, open, loadMore, remove })
}

export type Archives = ReturnType<typeof useArchives>
