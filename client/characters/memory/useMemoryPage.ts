/*
 * Holds the state of the memory page: which view is open, the filter, the editor and the opened
 * entry, on top of the books from useMemoryBooks. Moving to a view sets it and loads what it
 * shows, and a successful write reloads the lists it touched. Before an entry is changed or a
 * manual one deleted, its stored text is read again, so that another device's lines are not lost
 * unseen. The page component provides this state once, and its children get it through
 * useMemoryPage.
 */
import { computed, type InjectionKey, nextTick, provide, reactive, ref } from 'vue'
import type { MemoryRoleSummary, UserMemory } from '../../../contract/characters/memories.ts'
import { trackEdits } from '../../kit/edits.ts'
import { injected } from '../../kit/injected.ts'
import { goBack } from '../../shell/frame/backKey.ts'
import { useViewBack } from '../../shell/frame/viewBack.ts'
import { askConfirm, showToast } from '../../shell/notices/notices.ts'
import { sentSurely } from '../../shell/requests/sentSurely.ts'
import { useWrite } from '../../shell/requests/useWrite.ts'
import { memoryClient, type SourceFilter } from './memoryClient.ts'
import { isManual } from './memoryEntries.ts'
import { useMemoryBooks } from './useMemoryBooks.ts'

type MemoryView = 'about' | 'roles' | 'role' | 'permission'
export type DisplayMode = 'list' | 'chain'

const key: InjectionKey<ReturnType<typeof provideMemoryPage>> = Symbol('memory page')

function memoryPageState(scrollToTop: () => void) {
  const books = useMemoryBooks()
  const { summary, shared, own, roles } = books
  const view = ref<MemoryView>('about')
  let beforePermission: MemoryView = 'about'
  const filter = ref<SourceFilter>('all')
  const openSlug = ref('')
  const search = ref('')
  const editor = reactive({ isOpen: false, id: '', text: '' })
  const edits = trackEdits(editor)
  const detail = reactive<{ isOpen: boolean; entry?: UserMemory; owner?: MemoryRoleSummary }>({
    isOpen: false,
  })
  const saving = useWrite()
  const deleting = useWrite()

  const roleOf = (slug?: string) => roles.value.find((role) => role.slug === slug)
  // Uses the filter as it is at the time of the call, so set it before calling this.
  const reloadShared = () => Promise.all([shared.load(filter.value), summary.load()])

  function show(next: MemoryView) {
    view.value = next
    // An empty list is asked for again on each change of view, which also makes up for a load that
    // failed.
    if (roles.value.length === 0) void summary.load()
    void nextTick(scrollToTop)
  }

  function showAbout(source: SourceFilter) {
    filter.value = source
    void shared.load(source)
    show('about')
  }

  function showRole(slug: string) {
    openSlug.value = slug
    search.value = ''
    // Emptied first, or the last character's entries would stand under the new name until the load
    // is done.
    own.data = { items: [], total: 0 }
    void own.load(slug)
    show('role')
  }

  function showPermission() {
    beforePermission = view.value
    void books.accessLoad.load()
    show('permission')
  }

  // False hands the step back to the caller, which is the case in the top views about and roles.
  // From role it leads to roles, and from permission to the view it was opened from.
  useViewBack(() => {
    if (view.value === 'permission') view.value = beforePermission
    else if (view.value === 'role') view.value = 'roles'
    else return false
    return true
  })

  /** Without an entry, for a new one. */
  function openEditor(entry?: UserMemory) {
    detail.isOpen = false
    const text = entry?.content ?? ''
    Object.assign(editor, { isOpen: true, id: entry?.id ?? '', text })
    // The traces of the entry edited before are dropped first, and then the opened text is noted
    // as the one that later edits are compared with.
    edits.forget()
    edits.saved({ text })
  }

  const storedNote = async (id: string) =>
    (await memoryClient.shared('me')).items.find((entry) => entry.id === id)

  /** Another device may have changed the entry since it was read: what was written there stays. */
  async function change(id: string, text: string) {
    const merge = edits.lineMerge('text')
    const stored = await storedNote(id)
    // Noted before sending, because a lost answer leaves open whether this text was stored. The
    // next save must then not take it for another device's work.
    edits.leftUnanswered({ text }) // An answer closes the editor
    // If the entry is no longer in the list, there is nothing to merge with and the text goes out
    // as typed.
    await memoryClient.change(id, stored ? merge(stored.content, text) : text)
  }

  // A new entry has no id to look for, so after a lost answer its exact text is searched among the
  // user's entries.
  const add = (text: string) =>
    sentSurely(memoryClient.add(text), async () =>
      (await memoryClient.shared('me')).items.some(({ content }) => content === text),
    )

  async function save() {
    const { id } = editor
    const text = editor.text.trim()
    if (!text) return showToast('写一句再保存', 'error')
    // On failure the editor stays open with its text, so the user can try again.
    if (!(await saving.write(() => (id ? change(id, text) : add(text)), '保存失败'))) return
    showToast(id ? '已更新' : '已添加')
    // Switches to the user's own entries, so the new one is not hidden by another filter. This
    // must come before the reload, which reads the filter.
    if (!id) filter.value = 'me'
    editor.isOpen = false
    view.value = 'about'
    await reloadShared()
  }

  /** Not what another device has written into it, unseen. */
  async function removeShown(entry: UserMemory) {
    const stored = isManual(entry) ? await storedNote(entry.id) : undefined
    if (stored && stored.content !== entry.content) {
      // The newer text is put on screen before the error stops the deletion. A second attempt then
      // compares equal and goes through.
      detail.entry = stored
      throw new Error('这条记忆在别的设备上改过，请看过新的再决定')
    }
    return memoryClient.removeShared(entry.id)
  }

  async function remove() {
    // Entry and owner are taken before the question is asked, so the request matches what the user
    // was asked about.
    const { entry, owner } = detail
    if (!entry || !(await askConfirm('删除这条记忆？', { title: '删除记忆', icon: '🗑️', danger: true })))
      return
    const send = () => (owner ? memoryClient.removeOwn(owner.slug, entry.id) : removeShown(entry))
    if (!(await deleting.write(send, '删除失败'))) return
    detail.isOpen = false
    // A character's own book is reloaded with the summary, while the shared list is left alone as
    // nothing in it was removed.
    await (owner ? Promise.all([own.load(openSlug.value), summary.load()]) : reloadShared())
    showToast('已删除')
  }

  // start waits for both reads whether they succeed or fail, so the reload follows in either case.
  void books.start().then(reloadShared)

  // reactive unwraps the refs inside, so users of the page write page.view without .value.
  return reactive({
    ...books,
    view,
    filter,
    search,
    modes: { about: 'list' as DisplayMode, role: 'list' as DisplayMode },
    /** The slugs whose picture failed to load. */
    failedAvatars: new Set<string>(),
    openRole: computed(() => roleOf(openSlug.value)),
    editor,
    detail,
    isSaving: saving.isBusy,
    isDeleting: deleting.isBusy,
    roleOf,
    show,
    showAbout,
    showRole,
    showPermission,
    back: goBack,
    openEditor,
    // Without an owner this writes undefined over the last one. Otherwise a shared entry would be
    // deleted from a character's own book.
    openDetail: (entry: UserMemory, owner?: MemoryRoleSummary) =>
      Object.assign(detail, { isOpen: true, entry, owner }),
    save,
    remove,
  })
}

export function provideMemoryPage(scrollToTop: () => void): ReturnType<typeof memoryPageState> {
  const page = memoryPageState(scrollToTop)
  provide(key, page)
  return page
}

export const useMemoryPage = () => injected(key)
