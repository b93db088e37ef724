/*
 * Puts the plaza page together from its parts and hands the result to the components below it. A
 * tap goes through `lift` to `openShelfBook`, and `isTaking` comes back from there to block
 * further taps. The flying book is shared: a blank book sets it off, and opening or closing a book
 * removes it. `createStoryPlaza` has to run during a component's setup, since it registers a
 * mounted hook and takes the router by injection.
 */
import { type InjectionKey, onMounted, onScopeDispose, provide, ref } from 'vue'
import { useRouter } from 'vue-router'
import { injected } from '../../kit/injected.ts'
import { useNightLock } from '../useNightLock.ts'
import { useTopBarHeight } from '../useTopBarHeight.ts'
import { type BlankBookForm, freshForm } from './blank/blankForm.ts'
import { useDoor } from './library/useDoor.ts'
import { useShelves } from './library/useShelves.ts'
import { playPageClose } from './pageSounds.ts'
import type { ShelfBook, ShelfKind } from './shelfBook.ts'
import { useBookLift } from './useBookLift.ts'
import { useFlyingBook } from './useFlyingBook.ts'
import { useOpenBook } from './useOpenBook.ts'

function createStoryPlaza() {
  useNightLock('storyplaza')
  useTopBarHeight('--spz-topbar-h')
  const router = useRouter()
  const entrance = useDoor()
  const shelves = useShelves()
  const flying = useFlyingBook()
  const book = useOpenBook(flying)
  const lift = useBookLift(book.isTaking, book.openShelfBook)
  /** Set while the blank book is open. */
  const blankForm = ref<BlankBookForm>()

  function openBlankBook(kind: ShelfKind, tap: Event) {
    // A take ends by leaving for the story page, which would drop a form begun meanwhile.
    if (book.isTaking.value) return
    blankForm.value = freshForm(kind)
    flying.flyBookFrom(tap)
  }

  function closeBlankBook() {
    // The form stays while it is being saved; `shelveBlankBook` takes it away once the book is
    // there.
    if (!blankForm.value || blankForm.value.saving) return
    flying.removeFlyingBook()
    playPageClose()
    blankForm.value = undefined
  }

  function shelveBlankBook(saved: ShelfBook) {
    // The form's kind names the shelf; the saved book's own kind serves when the form is already
    // gone.
    shelves.putFirst(blankForm.value?.kind ?? saved.kind, saved)
    blankForm.value = undefined
  }

  function returnToDoor() {
    book.preview.closeOpenBook()
    closeBlankBook()
    lift.drop()
    entrance.showDoor()
  }

  /** The form, the frame and the preview are layers, which take Escape first. */
  function leaveByEscape({ key, defaultPrevented }: KeyboardEvent) {
    // Read at each key press, so the listener sees the current view. Escape leaves for the story
    // page from the door alone, and not during its animation.
    const { plazaView, isAnimating } = entrance.door
    if (key === 'Escape' && !defaultPrevented && plazaView === 'door' && !isAnimating)
      void router.push('/story')
  }

  onMounted(() => {
    void shelves.loadShelves()
    window.addEventListener('keydown', leaveByEscape)
  })
  // The listener hangs on the window, which outlives the page, and has to be removed with the same
  // function.
  onScopeDispose(() => window.removeEventListener('keydown', leaveByEscape))

  return {
    ...entrance,
    ...shelves,
    ...book,
    flight: flying.flight,
    lift,
    blankForm,
    openBlankBook,
    closeBlankBook,
    shelveBlankBook,
    returnToDoor,
  }
}

/**
 * The key isn't exported, so the plaza is reached through the two functions below.
 */
const key: InjectionKey<ReturnType<typeof createStoryPlaza>> = Symbol('story plaza')

export function provideStoryPlaza() {
  const plaza = createStoryPlaza()
  provide(key, plaza)
  // Returned as well, because a component can't inject what it provides itself.
  return plaza
}

export const useStoryPlaza = () => injected(key)
