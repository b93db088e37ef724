// Follows a turn whose connection was lost: the service may be writing it all the same.
import { shallowRef } from 'vue'
import type { StoryRecord, StoryTurn } from '../../../contract/play/story.ts'
import { sleep } from '../../kit/time.ts'
import type { StoryCore } from '../page/pageState.ts'
import { forgetLost, storyClient } from '../storyClient.ts'
import { chapterEndCardOf } from './foldEvent.ts'
import type { useUnsent } from './useUnsent.ts'

/** How often, and how many times, the service is asked for a turn whose connection was lost. */
const LOOK_MS = 3000
const MOST_LOOKS = 30

export function useLostTurn(
  { state, joined, patchStory, scrollToEnd }: StoryCore,
  { takeSaid }: ReturnType<typeof useUnsent>,
  showFinale: () => void,
) {
  /**
   * What is still shown of the last line, when no turn came of it: the service may not have it. `before` counts the entries
   * that stood before it. Those from `first` on go when the next line is sent.
   */
  const failed = shallowRef<{ id: string; before: number; text: string; first?: StoryTurn }>()

  /** The last page may have been written while nobody was there. */
  function showAfterLoss(story: StoryRecord, id: string) {
    const wasFinished = state.story?.state?.finished
    patchStory(story, id)
    if (story.state?.finished && !wasFinished) showFinale()
  }

  /**
   * Reloads the story, since the screen may differ from the service: props spent in a failed turn, or a chapter end
   * undone by a rewrite. The transcript is replaced only when an answer was lost; otherwise the player's echo stays.
   */
  async function readAgain(id: string, withTurns: boolean, signal: AbortSignal) {
    const story = await storyClient.read(id).catch(() => undefined) // The screen keeps what it has
    if (story && !signal.aborted)
      showAfterLoss(withTurns ? story : { ...story, turns: state.story?.turns ?? story.turns }, id)
  }

  /** The end of a chapter may have come while nobody was there. */
  function showChapterEnd({ chapter_end }: StoryRecord) {
    if (chapter_end) state.chapterEnd = chapterEndCardOf(chapter_end)
  }

  /**
   * Once its first words were sent, a turn is written to its end and paid, also without a connection. Answers whether it
   * appeared.
   */
  async function awaitTurn(id: string, isWritten: (story: StoryRecord) => boolean, signal: AbortSignal) {
    for (let looks = 0; looks < MOST_LOOKS && !signal.aborted; looks++) {
      const story = await storyClient.read(id).catch(() => undefined)
      if (signal.aborted) return false
      if (story && isWritten(story)) {
        forgetLost(id)
        showAfterLoss(story, id)
        showChapterEnd(story)
        joined.turnFound?.()
        takeSaid(story)
        scrollToEnd()
        return true
      }
      await sleep(LOOK_MS)
    }
    return false
  }

  const awaitWhole = (id: string, signal: AbortSignal) =>
    awaitTurn(id, ({ status }) => status !== 'writing', signal)

  async function readKept(id: string, before: number, signal: AbortSignal) {
    await readAgain(id, false, signal)
    if (await awaitTurn(id, ({ turns }) => turns.length > before, signal)) failed.value = undefined
  }

  /** The old answer stands until the new one is written. */
  async function readRewritten(id: string, signal: AbortSignal) {
    await readAgain(id, true, signal)
    const textOfAll = ({ turns }: StoryRecord) => turns.map(({ text }) => text).join('\n')
    const old = state.story && textOfAll(state.story)
    await awaitTurn(id, (story) => textOfAll(story) !== old, signal)
  }

  /** The story has changed, or an earlier turn is still being written: it is shown as it is, and then with that turn. */
  async function catchUp(id: string, signal: AbortSignal) {
    await awaitTurn(id, () => true, signal)
    if (state.story?.status === 'writing') await awaitWhole(id, signal)
  }

  return { failed, showChapterEnd, awaitWhole, readAgain, readKept, readRewritten, catchUp }
}
