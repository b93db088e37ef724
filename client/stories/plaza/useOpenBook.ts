/*
 * Follows a book from the tap on its shelf to the user's own stories. `openItem` is the book in
 * hand, shared with the preview, and `framedItem` is set besides when the 3D frame can be drawn.
 * An uploaded fanfic lacks its passage at first, so that is fetched on opening. Taking a fanfic
 * hands the passage to the writing form; the other kinds ask the service for a new story and then
 * go to the story page.
 */
import { type Ref, ref, shallowRef } from 'vue'
import { useRouter } from 'vue-router'
import { textOf } from '../../../contract/fields.ts'
import { useLatest } from '../../kit/useLatest.ts'
import { showToast } from '../../shell/notices/notices.ts'
import { refusalText } from '../../shell/requests/replies.ts'
import { leavePassage } from '../fanficHandoff.ts'
import { rememberPlazaStoryId } from '../plazaStoryIds.ts'
import { storyClient } from '../storyClient.ts'
import { canDraw3d } from './bookFrame.ts'
import { cleanList } from './library/shelves.ts'
import { plazaClient } from './plazaClient.ts'
import type { Box } from './preview/previewRules.ts'
import { usePreviewBook } from './preview/usePreviewBook.ts'
import type { ShelfBook } from './shelfBook.ts'

const notOpened = '没打开，再试一次'

const lacksText = ({ source, kind, content }: ShelfBook) =>
  source === 'upload' && kind === 'fanfic' && !content

/**
 * An upload is taken by its id whatever its kind. Of the rest, a "god" book starts a room and the
 * others are created from their preset.
 */
function requestStory({ id, source, kind }: ShelfBook) {
  const isRoom = source !== 'upload' && kind === 'god'
  showToast(isRoom ? '正在铺开这间屋子…' : '正在铺开这个故事…', 'info')
  if (source === 'upload') return plazaClient.take(id)
  return isRoom ? storyClient.startRoom(id) : storyClient.create({ preset_id: id })
}

/** The book taken off a shelf: showing it in the 3D frame or the preview, and adding it to the user's stories. */
export function useOpenBook(flight: { origin: Ref<Box | undefined>; removeFlyingBook(): void }) {
  const router = useRouter()
  const openItem = shallowRef<ShelfBook>()
  const framedItem = shallowRef<ShelfBook>()
  const isTaking = ref(false)
  const isTextLoading = ref(false)
  // Loads and takes are counted apart, so starting one doesn't make the other outdated.
  const textLoads = useLatest()
  const takes = useLatest()
  const preview = usePreviewBook({ ...flight, openItem, isTaking, isTextLoading })

  /** Gives the book with its text, if that came and the book is still open. */
  async function loadText(book: ShelfBook) {
    const isLatest = textLoads.begin()
    isTextLoading.value = true
    const item = await plazaClient.item(book.id).catch(() => undefined)
    // An outdated answer leaves `isTextLoading` alone: it may belong to a newer load by now, and
    // closing the book has already cleared it.
    if (!isLatest() || openItem.value?.id !== book.id) return
    isTextLoading.value = false
    const content = textOf(item?.content)
    // A failed request and an empty passage end alike; the book stays open without its text.
    if (!item || !content) {
      showToast('这一段没读出来，再试一次', 'error')
      return
    }
    const flow = item.flow ? cleanList(item.flow) : book.flow
    // `openItem` is a shallow ref, so the book is replaced rather than changed, or nothing would
    // be redrawn.
    openItem.value = { ...book, content, flow, intro: textOf(item.intro) || book.intro }
    return openItem.value
  }

  function closeFrame() {
    openItem.value = undefined
    framedItem.value = undefined
    isTextLoading.value = false
    preview.resetPreviewBook()
  }

  function openShelfBook(book: ShelfBook) {
    // The reset comes first: it empties `openItem` and brings the preview back to "closed", the
    // one phase from which it can open.
    closeFrame()
    flight.removeFlyingBook()
    openItem.value = { ...book }
    if (canDraw3d()) framedItem.value = { ...book } // Else the preview shows it
    if (lacksText(book)) void loadText(book)
  }

  async function handOverFanfic(book: ShelfBook) {
    // Tries again when the load on opening failed. `takeBook` doesn't get here while that load is
    // running.
    const whole = lacksText(book) ? await loadText(book) : book
    if (!whole) return
    // The passage is left before the route changes, so it is there when the form opens.
    leavePassage(whole.title, whole.content ?? '')
    preview.closeOpenBook()
    await router.push('/story?mode=fanfic')
  }

  async function takeBook() {
    const book = openItem.value
    // A second press during a take would make a second story.
    if (!book || isTaking.value || isTextLoading.value) return
    if (book.kind === 'fanfic') return handOverFanfic(book)
    const isStillHere = takes.begin()
    isTaking.value = true
    try {
      const { story, warning } = await requestStory(book)
      if (!story) return showToast(notOpened, 'error')
      rememberPlazaStoryId(story.id)
      showToast(warning ?? '已放进「从广场带回」书架', warning ? 'info' : 'success')
      // Cleared on success alone: after a failure the book is still open and can be taken again.
      openItem.value = undefined
      if (isStillHere()) void router.push('/story')
    } catch (failure) {
      showToast(refusalText(failure, notOpened), 'error')
    } finally {
      isTaking.value = false
    }
  }

  function takeFromFrame() {
    // Removes the frame but not `openItem`, which `takeBook` reads.
    framedItem.value = undefined
    return takeBook()
  }

  return { openItem, framedItem, isTaking, preview, openShelfBook, closeFrame, takeBook, takeFromFrame }
}
