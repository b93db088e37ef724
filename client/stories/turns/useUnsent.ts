// Keeps the player's words until the story holds them: in the input, waiting in a room, or on their way.
import { nextTick, onScopeDispose } from 'vue'
import type { StoryRecord } from '../../../contract/play/story.ts'
import type { StoryCore } from '../page/pageState.ts'
import { keepLine, keptLine, keptPlace, playedIn, unsaid } from './unsentLine.ts'

export function useUnsent({ state, joined }: StoryCore) {
  let onItsWay = ''
  /** How many entries stood before the first line without an answer: if it was said after all, it comes later. */
  let before = Infinity

  function keep() {
    const { story } = state
    if (!story) return
    const lines = [onItsWay, ...(joined.waitingLines?.() ?? []), state.input].filter((line) => line.trim())
    keepLine(story.id, lines.join('\n'), Math.min(before, playedIn(story.turns)))
  }
  window.addEventListener('pagehide', keep)
  onScopeDispose(() => window.removeEventListener('pagehide', keep))

  function answered() {
    onItsWay = ''
    before = Infinity
    keep()
  }

  /** What the transcript has got leaves the input, or it would be said, and paid, again. */
  function takeSaid(story: StoryRecord) {
    state.input = unsaid(state.input, story, before)
    if (story.status !== 'writing') answered()
  }

  return {
    answered,
    takeSaid,
    /** A choice isn't kept: it is offered again. */
    send({ turns, choices, pitches }: StoryRecord, line: string) {
      before = Math.min(before, playedIn(turns))
      onItsWay = [...choices, ...pitches].includes(line) ? '' : line
      keep()
    },
    /** No turn has come of the line. In a room it waits among the others again. */
    giveBack({ god }: StoryRecord) {
      if (!god) state.input = [onItsWay, state.input].filter(Boolean).join('\n')
      onItsWay = ''
    },
    leave() {
      keep()
      state.input = onItsWay = ''
    },
    async resume(story: StoryRecord) {
      const place = keptPlace(story.id)
      before = story.turns.length // What is still being written comes after them
      state.input = keptLine(story)
      if (!state.input) {
        await nextTick() // By then the input holds what its tab has kept
        state.input = unsaid(state.input, story, place)
      }
      keep()
    },
  }
}
