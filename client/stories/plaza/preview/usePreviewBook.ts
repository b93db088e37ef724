import { computed, nextTick, type Ref, ref, shallowRef } from 'vue'
import { useTimeout } from '../../../kit/useTimeout.ts'
import { coverOf } from '../library/shelves.ts'
import { playPageClose } from '../pageSounds.ts'
import type { ShelfBook } from '../shelfBook.ts'
import {
  ambientLabelOf,
  type Box,
  type CloseFlight,
  closeFlightOf,
  INTRO_SPREAD,
  SHUT_AT_FRONT,
  TITLE_SPREAD,
} from './previewRules.ts'

const SECOND_TURN_AT_MS = 880
const READING_AT_MS = 1980
const CLOSING_TURN_MS = 260
const SWAP_AT_MS = 300
const CLOSED_AT_MS = 1750

/** What the preview shares with the plaza page. */
interface PreviewHost {
  openItem: Ref<ShelfBook | undefined>
  isTaking: Readonly<Ref<boolean>>
  isTextLoading: Ref<boolean>
  /** Where the last flying book set off. */
  origin: Ref<Box | undefined>
  removeFlyingBook(): void
}

/** The drawn book, while there is one. */
interface PreviewView {
  jumpTo(position: number): void
  setTurnDuration(ms: number): void
  measure(): { open?: Box; flat?: Box }
}

/** The phases of the book that is read inside the plaza page. `PreviewBook` draws it. */
export function usePreviewBook(host: PreviewHost) {
  const { openItem, isTaking, isTextLoading, origin } = host
  const openBookPhase = ref<'closed' | 'opening' | 'reading' | 'closing'>('closed')
  const position = ref(SHUT_AT_FRONT)
  /** The flat book has taken the turning book's place, late in the closing. */
  const isSwapped = ref(false)
  const closeFlight = shallowRef<CloseFlight>()
  const view = shallowRef<PreviewView>()
  // Opening and closing each have two steps, and either replaces the other's
  const middleStep = useTimeout()
  const lastStep = useTimeout()

  const cover = computed(() => (openItem.value ? coverOf(openItem.value) : ''))
  const ambientLabel = computed(() => (openItem.value ? ambientLabelOf(openItem.value) : ''))

  function stopSteps() {
    middleStep.stop()
    lastStep.stop()
  }

  /** Back to the flat closed book at once. */
  function resetPreviewBook() {
    stopSteps()
    openBookPhase.value = 'closed'
    position.value = SHUT_AT_FRONT
    isSwapped.value = false
    closeFlight.value = undefined
  }

  function endClosing() {
    resetPreviewBook()
    origin.value = undefined
    isTextLoading.value = false
  }

  function startReading() {
    position.value = INTRO_SPREAD
    openBookPhase.value = 'reading'
  }

  async function openPreviewBook() {
    if (!openItem.value || openBookPhase.value !== 'closed') return
    openBookPhase.value = 'opening'
    middleStep.start(SECOND_TURN_AT_MS, () => {
      if (openItem.value) position.value = INTRO_SPREAD
    })
    lastStep.start(READING_AT_MS, () => openItem.value && startReading())
    await nextTick() // The book has to be drawn shut first, or its cover wouldn't turn
    if (openBookPhase.value === 'opening') position.value = TITLE_SPREAD
  }

  function skipOpening() {
    stopSteps()
    host.removeFlyingBook()
    view.value?.jumpTo(INTRO_SPREAD)
    startReading()
  }

  /** Shuts an open book, and puts away one that is shut. */
  function closeOpenBook() {
    if (isTaking.value || openBookPhase.value === 'closing') return
    if (openBookPhase.value === 'closed') {
      openItem.value = undefined
      return endClosing()
    }
    host.removeFlyingBook()
    playPageClose()
    view.value?.setTurnDuration(CLOSING_TURN_MS)
    const { open, flat } = view.value?.measure() ?? {}
    closeFlight.value = closeFlightOf(open, flat, origin.value)
    position.value = SHUT_AT_FRONT
    openBookPhase.value = 'closing'
    middleStep.start(SWAP_AT_MS, () => {
      isSwapped.value = true
    })
    lastStep.start(CLOSED_AT_MS, endClosing)
  }

  return {
    openItem,
    isTaking,
    isTextLoading,
    cover,
    ambientLabel,
    openBookPhase,
    position,
    isSwapped,
    closeFlight,
    view,
    openPreviewBook,
    skipOpening,
    closeOpenBook,
    resetPreviewBook,
  }
}

export type PreviewBookState = ReturnType<typeof usePreviewBook>
