/*
 * Carries out the actions of an open blank book: choosing a cover, having the text parsed, pasting
 * in one of the user's own stories, and publishing. The form belongs to the caller and is changed
 * in place, while the state of the story picker lives here. Each action checks its input first,
 * then waits for the service, and reports the outcome as a toast or in the picker. Flags on the
 * form and the picker keep a running parse, paste or save from being started twice.
 */
import { reactive } from 'vue'
import type { StorySummary } from '../../../../contract/play/story.ts'
import {
  LEAST_TEXT,
  plazaLimits,
  tooShortToParse,
  uploadProblem,
} from '../../../../contract/play/storyPlaza.ts'
import { isLongText } from '../../../kit/unsaved.ts'
import { useLatest } from '../../../kit/useLatest.ts'
import { askConfirm, showToast } from '../../../shell/notices/notices.ts'
import { perhapsPublicText, refusalText } from '../../../shell/requests/replies.ts'
import { storyClient } from '../../storyClient.ts'
import { plazaClient } from '../plazaClient.ts'
import { type ShelfBook, shelfName } from '../shelfBook.ts'
import { type BlankBookForm, parsedFields, pastedFields, uploadOf } from './blankForm.ts'
import { scaleCover } from './scaleCover.ts'

const MOST_COVER_BYTES = 12 * 1024 * 1024

const askPublic: Parameters<typeof askConfirm> = [
  '放上书架就是公开：所有用户都能读到这本书的全部文字和配图，包括你自己在故事里写的话。之后不能单独撤下，只能用「重置所有」或注销账号一起撤下。',
  { title: '公开这本书？', confirm: '公开' },
]

const askReplacing: Parameters<typeof askConfirm> = [
  '这本空白书里已经写了正文。贴进来的故事会换掉它，写好的找不回来。',
  { title: '换掉写好的正文？', confirm: '换掉' },
]

export type BlankBookActions = ReturnType<typeof useBlankBook>

/** What can be done in an open blank book. Replies that come after it was closed change nothing. */
export function useBlankBook(form: BlankBookForm, saved: (book: ShelfBook) => void) {
  const picker = reactive({
    open: false,
    loading: false,
    error: '',
    items: [] as StorySummary[],
    sel: '',
    pulling: false,
  })
  // Begun once for the whole life of the book, whereas listLoads begins anew with each load, which
  // outdates the one before.
  const isStillOpen = useLatest().begin()
  const listLoads = useLatest()

  async function pickBlankCover(file: File) {
    if (!file.type.startsWith('image/')) return showToast('只收图片封面', 'error')
    if (file.size > MOST_COVER_BYTES) return showToast('这张图太大，换一张小一点的', 'error')
    try {
      // The cover is assigned only after scaling succeeds, so a picture that can't be read leaves
      // the earlier one in place.
      form.coverData = await scaleCover(file)
    } catch {
      showToast('这张图没读出来，换一张试试', 'error')
    }
  }

  async function parseBlankBook() {
    if (form.parsing) return
    const text = form.content.trim()
    if (text.length < LEAST_TEXT) return showToast(tooShortToParse, 'error')
    form.parsing = true
    try {
      const { parsed, ai } = await plazaClient.parse({ kind: form.kind, title: form.title, text })
      if (!isStillOpen()) return
      // parsedFields looks at the form after the reply, so what the user typed during the wait is
      // kept too.
      Object.assign(form, parsedFields(form, parsed), { ai })
      showToast(ai ? 'AI 读完了，列在左边，你还能改' : '读完了。没连上模型，先用本地整理', 'success')
    } catch (failure) {
      if (isStillOpen()) showToast(refusalText(failure, '这次没读懂，再试一次'), 'error')
    } finally {
      form.parsing = false
    }
  }

  async function loadMyStories() {
    const isLatest = listLoads.begin()
    Object.assign(picker, { loading: true, error: '' })
    // Undefined marks a failure, which must stay distinct from an empty list: only the failure
    // shows an error.
    const items = await storyClient.list().catch(() => undefined)
    // A slower, older load must neither overwrite the newer list nor end its loading state.
    if (isLatest())
      Object.assign(picker, {
        loading: false,
        items: items ?? [],
        error: items ? '' : '书箱没打开，再翻一次。',
      })
  }

  function openStoryPicker() {
    Object.assign(picker, { open: true, sel: '' })
    return loadMyStories()
  }

  async function pasteMyStory() {
    // The id is held here because the selection can change while the question or the request is
    // pending.
    const id = picker.sel
    if (!id || picker.pulling) return
    if (isLongText(form.content) && !(await askConfirm(...askReplacing))) return
    picker.pulling = true
    const story = await plazaClient.ownStory(id).catch(() => undefined)
    picker.pulling = false
    if (!isStillOpen()) return
    if (!story) return showToast('这本没读出来，再试一次', 'error')
    Object.assign(form, pastedFields(id, story))
    Object.assign(picker, { open: false, sel: '' })
    // pastedFields cuts at the limit, so a shorter text is certain to be complete.
    if (form.content.length < plazaLimits.content)
      showToast('已贴进这本空白书，正文和人物都能继续改', 'success')
    else showToast(`这本太长，只贴进了前 ${plazaLimits.content} 字，后面的没有进来`)
  }

  async function saveBlankBook() {
    if (form.saving) return
    // The form is copied before the question, so exactly the text that was checked is sent,
    // whatever is typed meanwhile.
    const upload = uploadOf(form)
    const problem = uploadProblem(upload.kind, upload.title, upload.content)
    if (problem) return showToast(problem, 'error')
    // `saving` is set only after the answer, so two calls can both pass the first check; asking
    // again stops the later one.
    if (!(await askConfirm(...askPublic)) || form.saving) return
    const notSaved = '书架没存上，再试一次'
    form.saving = true
    try {
      const book = await plazaClient.upload(upload)
      if (!book) return showToast(notSaved, 'error')
      saved(book)
      showToast(`《${book.title}》已经放进${shelfName(book.kind)}这一排的最前面`, 'success')
    } catch (failure) {
      showToast(perhapsPublicText(failure) ?? refusalText(failure, notSaved), 'error')
    } finally {
      form.saving = false
    }
  }

  return {
    form,
    picker,
    pickBlankCover,
    parseBlankBook,
    openStoryPicker,
    loadMyStories,
    pasteMyStory,
    saveBlankBook,
  }
}
