/*
 * Turns what the player taps in an open story into actions. Lines, choices and rewrites go to the
 * turn stream; undo, checkpoints and switching roles ask the service directly and patch its answer
 * into the shared state. Undo and restore first read the story anew, and show it instead of going
 * on when it has changed. While either runs, `isGoingBack` makes `idleStory` answer undefined,
 * just as a running turn does, so that sending, rewriting and another undo are ignored.
 */
import { nextTick } from 'vue'
import type { StoryCheckpoint, StoryRecord } from '../../../contract/play/story.ts'
import { deviceStorage } from '../../kit/storage.ts'
import { useLatest } from '../../kit/useLatest.ts'
import { showToast } from '../../shell/notices/notices.ts'
import { refusalText } from '../../shell/requests/replies.ts'
import { hasPlayerTurn } from '../page/derived.ts'
import type { StoryCore } from '../page/pageState.ts'
import { forgetLost, storyAfterLoss, storyClient } from '../storyClient.ts'
import { resumeTypewriter } from './typewriterClick.ts'
import type { TurnStream } from './useTurnStream.ts'

const playerLines = ({ turns }: StoryRecord) => turns.filter(({ role }) => role === 'user').length

export function useTurnControls(
  core: StoryCore,
  { sendTurn, rewriteAnswer, failed, isTypewriterOn }: TurnStream,
  loadStoryList: () => unknown,
) {
  const { state, panels, joined, patchStory, scrollToEnd } = core
  const latestCheckpoints = useLatest()
  /** A second tap must not take back a second turn. */
  let isGoingBack = false
  const idleStory = () => (state.isBusy || isGoingBack ? undefined : state.story)

  function sendInput() {
    const text = state.input.trim()
    // The check comes before the input is emptied, so that words typed during a running turn stay
    // where they are.
    if (!text || !idleStory()) return
    state.input = ''
    void sendTurn(text)
  }

  function pickChoice(choice: string) {
    if (!idleStory()) return
    // `sendInput` takes its text from the input, so the draft steps aside for the choice. It can
    // return at once, because the choice is read and handed on before anything is awaited.
    const typed = state.input
    state.input = choice
    sendInput()
    state.input = typed
  }

  function pickPitch(pitch: string) {
    // With `pitch_pick` the pitches vanish as the turn starts; `sendTurn` puts them back if it
    // fails.
    if (idleStory()) void sendTurn(pitch, { pitch_pick: true })
  }

  function addToInput(text: string) {
    if (state.isBusy || state.story?.state?.dead || !text) return
    // The filter avoids a leading space: an empty input becomes "去「桥」", while "我 " becomes "我
    // 去「桥」".
    state.input = [state.input.trimEnd(), text].filter(Boolean).join(' ')
    panels.state = false
    void nextTick().then(() => joined.focusInput?.())
  }

  function rewriteTurn(guide: string) {
    if (!idleStory()) return
    if (hasPlayerTurn(state.story)) void rewriteAnswer(guide ? { guide } : {})
    else showToast('还没有可以重写的一轮', 'error')
  }

  /** A line that never arrived goes without the turn before it, which was played and paid. */
  async function takeBackFailed(id: string) {
    // A failed line of another story doesn't count; the undo then goes its usual way.
    const line = failed.value
    if (line?.id !== id) return false
    // With `before` at 4, entries from index 4 on are searched. If one has the text of the line,
    // it did arrive, and false lets the caller undo it as a real turn. A failed read throws to
    // `undoTurn`, before anything was changed.
    const story = await storyClient.read(id)
    // Another device may have played on meanwhile
    if (!story || story.turns.slice(line.before).some(({ text }) => text === line.text)) return false
    patchStory(story, id)
    // The line returns only to an empty input, so that a newer draft isn't overwritten.
    state.input ||= line.text
    failed.value = undefined
    return true
  }

  /**
   * The service would take back a turn that the player doesn't mean when another device has played on or gone back, or
   * when the answer to the first request was lost. True when the story is shown as it is instead.
   */
  async function showsChange(story: StoryRecord) {
    const now = await storyClient.read(story.id)
    // Shown at 5 turns and read at 4, the story was taken back elsewhere. A missing count is taken
    // as 0.
    const isTakenBack = (now?.turn_count ?? 0) < (story.turn_count ?? 0)
    const isSame = now?.turn_id === story.turn_id && !isTakenBack
    // The same turn may still hide a change: three player lines against the two on screen mean
    // that another one was sent since. When no story could be read, the caller goes on with its
    // request.
    if (!now || (isSame && playerLines(now) <= playerLines(story))) return false
    forgetLost(story.id)
    patchStory(now, story.id)
    showToast(isTakenBack ? '这一轮已经撤回了' : '这个故事在别处有了变化，看过再决定要不要撤回')
    return true
  }

  async function goBack(
    id: string,
    answer: Promise<StoryRecord | undefined>,
    isDone: Parameters<typeof storyAfterLoss>[2],
  ) {
    // A failed request may have taken effect all the same. `isDone` is the test for that; a
    // failure that is thrown on from here reaches the caller's toast.
    const after = await answer.catch((failure: unknown) => storyAfterLoss(failure, id, isDone))
    patchStory(after ?? {}, id)
  }

  async function undoTurn() {
    const story = idleStory()
    if (!story) return
    isGoingBack = true
    try {
      // The order matters: a line that never arrived has no turn to undo, so it is handled first.
      // The service is asked to undo only if neither check has settled the matter.
      if (!(await takeBackFailed(story.id)) && !(await showsChange(story))) {
        const hasFewerLines = (after: StoryRecord) => playerLines(after) < playerLines(story)
        await goBack(story.id, storyClient.undo(story.id), hasFewerLines)
      }
      scrollToEnd()
    } catch (failure) {
      showToast(refusalText(failure, '回退失败'), 'error')
    } finally {
      isGoingBack = false
    }
  }

  async function openCheckpoints() {
    const id = state.story?.id
    if (!id) return
    // Read before the sheets are closed, so that a second tap only closes the list.
    const wasOpen = panels.checkpoints
    core.closeSheets()
    if (wasOpen) return
    panels.checkpoints = true
    const isLatest = latestCheckpoints.begin()
    const checkpoints = await storyClient.checkpoints(id).catch(() => [])
    // A late reply is dropped when the list was asked for again or another story is open. A failed
    // request shows an empty list.
    if (isLatest() && state.story?.id === id) state.checkpoints = checkpoints.toReversed()
  }

  async function restoreCheckpoint({ id: checkpoint, free, label }: StoryCheckpoint) {
    const story = idleStory()
    if (!story) return
    isGoingBack = true
    try {
      if (await showsChange(story)) return
      // Going back to a checkpoint removes it
      const isGone = async () =>
        !(await storyClient.checkpoints(story.id)).some(({ id }) => id === checkpoint)
      await goBack(story.id, storyClient.restore(story.id, checkpoint), isGone)
      // `sendTurn` decides by this name who speaks, so it has to follow the restored story.
      state.possessed = state.story?.god?.attach ?? ''
      panels.checkpoints = false
      showToast(`${free ? '' : '烧了一颗时光砂，'}回到「${label || '节点'}」`, 'success')
      scrollToEnd()
      loadStoryList()
    } catch (failure) {
      showToast(refusalText(failure, '回溯失败'), 'error')
    } finally {
      isGoingBack = false
    }
  }

  /** Plays as a cast member, or as oneself for the empty name. */
  async function attachAs(name: string) {
    const id = idleStory()?.id
    if (!id) return
    try {
      const isPlayed = ({ state: after }: StoryRecord) => after?.attach === name
      const { state: after, god } = await storyClient
        .attach(id, name)
        .catch((failure: unknown) => storyAfterLoss(failure, id, isPlayed))
      // Fields missing from the reply are left out of the patch, or undefined would replace what
      // the story holds.
      patchStory({ ...(after && { state: after }), ...(god && { god }) }, id)
      // An empty `attach` in the reply counts as an answer and means oneself; the requested name
      // stands in only when there is none.
      const played = after?.attach ?? name
      showToast(played ? `你现在是「${played}」，直接以 TA 的身份说话` : '回到你自己', 'success')
    } catch (failure) {
      showToast(refusalText(failure, '切换身份失败'), 'error')
    }
  }

  function dismissFront() {
    state.isFrontDismissed = true
    if (state.story) deviceStorage.setText(`st_front_${state.story.id}`, '1')
  }

  function toggleTypewriter() {
    isTypewriterOn.value = !isTypewriterOn.value
    // Off is stored as "0" instead of being left out, so it can be told from a story where nothing
    // was chosen.
    if (state.story) deviceStorage.setText(`st_typer_${state.story.id}`, isTypewriterOn.value ? '1' : '0')
    if (isTypewriterOn.value) resumeTypewriter()
  }

  return {
    sendInput,
    pickChoice,
    pickPitch,
    addToInput,
    rewriteTurn,
    undoTurn,
    openCheckpoints,
    restoreCheckpoint,
    attachAs,
    dismissFront,
    toggleTypewriter,
    goToPlace: (place: string) => addToInput(`去「${place}」`),
    takeOutObject: (object: string) => addToInput(`拿出《${object}》`),
  }
}
