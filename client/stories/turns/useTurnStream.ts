// Sends a turn, and applies its stream to the open story.
import { onScopeDispose, ref, shallowRef } from 'vue'
import { recordOf, textOf } from '../../../contract/fields.ts'
import { storyPrices } from '../../../contract/money/prices.ts'
import type {
  StoryRecord,
  StoryStreamEvent,
  StoryTurn,
  StoryTurnRequest,
} from '../../../contract/play/story.ts'
import { readDataLines } from '../../kit/dataLines.ts'
import { useTimeout } from '../../kit/useTimeout.ts'
import { showToast } from '../../shell/notices/notices.ts'
import { restoreAmbientLevel } from '../ambient/ambientPlayer.ts'
import type { StoryCore } from '../page/pageState.ts'
import { eventOf } from '../records.ts'
import { storyClient } from '../storyClient.ts'
import { chapterEndCardOf, foldEvent, turnOf } from './foldEvent.ts'
import { createReveal } from './reveal.ts'
import { resumeTypewriter, typewriterClick } from './typewriterClick.ts'
import { playedIn, unplayed, withoutFirst } from './unsentLine.ts'
import { useLostTurn } from './useLostTurn.ts'
import { useUnsent } from './useUnsent.ts'

export function useTurnStream(core: StoryCore) {
  const { state, panels, joined, transcript, patchStory, scrollToEnd } = core
  const isTypewriterOn = ref(true)
  /** The entry being revealed. Its text so far is kept apart, so that a character redraws one entry only. */
  const revealing = shallowRef<StoryTurn>()
  const revealedText = ref('')
  const [waitTimer, costTimer, checkTimer, scrollTimer] = [
    useTimeout(),
    useTimeout(),
    useTimeout(),
    useTimeout(),
  ]
  let request: AbortController | undefined
  let isStreamDone = false
  let pendingChoices: string[] | undefined
  /** Brings the screen up to date where the reply has left it behind. */
  let afterReveal: (() => Promise<void>) | undefined

  const reveal = createReveal(useTimeout(), {
    begin(turn) {
      state.isWaiting = false
      revealing.value = turn
      revealedText.value = ''
      patchStory({ turns: [...(state.story?.turns ?? []), turn] })
      scrollToEnd()
    },
    show(turn, shown, count) {
      revealedText.value = shown
      // At its end the transcript follows the growing text by itself, without a forced layout
      if (count % 2 === 0 && !transcript.isNearEnd.value) scrollToEnd()
      if (isTypewriterOn.value && turn.role === 'narration') typewriterClick()
    },
    finish() {
      revealing.value = undefined
      restoreAmbientLevel()
      scrollToEnd()
    },
    idle: settle,
  })

  function settle() {
    if (!reveal.isIdle()) return
    if (pendingChoices) {
      patchStory({ choices: pendingChoices })
      pendingChoices = undefined
      scrollToEnd()
    }
    if (!isStreamDone) return
    isStreamDone = false
    state.isBusy = false
    void afterReveal?.()
  }

  /** Ends whatever turn is running; nothing of it reaches the story that is opened next. */
  function resetTurn() {
    request?.abort()
    reveal.reset()
    waitTimer.stop()
    revealing.value = pendingChoices = afterReveal = undefined
    isStreamDone = state.isBusy = state.isWaiting = false
    state.check = undefined
    restoreAmbientLevel()
  }

  const unsent = useUnsent(core)
  function leaveStory() {
    unsent.leave()
    resetTurn()
  }
  onScopeDispose(leaveStory)

  function countWait(seconds: number) {
    state.waitedSeconds = seconds
    waitTimer.start(1000, () => countWait(seconds + 1))
  }

  function showFinale() {
    panels.finale = true
    joined.keepFinalMemento?.({ isSilent: false })
  }

  const lost = useLostTurn(core, unsent, showFinale)
  const { failed } = lost

  function showEffectOf(event: StoryStreamEvent) {
    switch (event.type) {
      case 'narration':
        return reveal.add(turnOf('narration', event.text))
      case 'line':
        return reveal.add(turnOf('char', event.text, event.name, event.inner))
      case 'choices':
        pendingChoices = event.items
        return settle()
      case 'prop_use':
      case 'items':
      case 'rels':
      case 'vitals':
      case 'flags':
      case 'pitches':
        return scrollToEnd()
      case 'book_end':
        showFinale()
        return scrollTimer.start(120, scrollToEnd)
      case 'god_end':
        return scrollTimer.start(120, scrollToEnd)
      case 'check':
        state.check = event.check
        state.isCheckRolling = true
        return checkTimer.start(420, () => (state.isCheckRolling = false))
      case 'revive':
        return showToast(event.text || '续命烛救了你一次', 'success')
      case 'died':
        return showToast('你倒下了。用一颗时光砂退回上一轮，或者买一支续命烛。', 'error')
      case 'chapter_end':
        state.chapterEnd = chapterEndCardOf(event)
    }
  }

  /** Reads the reply to its end. `problem` is what to tell the player, when it didn't end well. */
  async function readTurn(id: string, body: StoryTurnRequest, signal: AbortSignal) {
    const reply: { hasText: boolean; isLost?: boolean; problem?: string } = { hasText: false }

    function take(value: unknown) {
      const event = eventOf(value)
      if (!event || signal.aborted || !state.story) return
      if (event.type === 'error') reply.problem = event.message || '出错了'
      if (!reply.hasText && (event.type === 'narration' || event.type === 'line')) {
        reply.hasText = true
        state.costNote = `本轮 -${storyPrices.turn} 分`
        costTimer.start(2800, () => (state.costNote = ''))
      }
      state.story = foldEvent(state.story, event)
      showEffectOf(event)
      joined.eventTaken?.(event)
    }

    const response = await storyClient.stream(id, body, signal).catch(() => undefined)
    if (response && !response.ok) {
      if (response.status === 409) afterReveal = () => lost.catchUp(id, signal)
      reply.problem = textOf(recordOf(await response.json().catch(() => undefined)).error) || '出错了'
    } else if (!(await readDataLines(response?.body ?? null, take).catch(() => false))) {
      reply.isLost = !reply.problem
      reply.problem ??= '网络断了，这句先留着'
    }
    return reply
  }

  /** What is still shown of a turn that broke off goes; its line, if there was such a turn. */
  function dropFailed() {
    const turns = state.story?.turns ?? []
    const { first, text } = failed.value ?? {}
    if (!first || !turns.includes(first)) return
    patchStory({ turns: turns.slice(0, turns.indexOf(first)) })
    return text
  }

  /** Brings back the line of a turn that was left or failed, and whatever the service is still writing. */
  function resumeTurn(story: StoryRecord) {
    lost.showChapterEnd(story)
    void unsent.resume(story)
    if (story.status !== 'writing') return
    request = new AbortController()
    void lost.awaitWhole(story.id, request.signal)
  }

  /** Has a turn written and shows it, with the story as in `shown` until then. Undefined when the story was left. */
  async function runTurn(
    story: StoryRecord,
    shown: Partial<StoryRecord>,
    turn: Omit<StoryTurnRequest, 'director'>,
  ) {
    const { turn_count, turn_id } = story
    const { attach } = story.state ?? {}
    const body = { director: state.isDirector, turn_count, turn_id, attach, ...turn }
    joined.turnSent?.(body)
    resetTurn()
    failed.value = undefined
    request = new AbortController()
    const { signal } = request
    state.isBusy = state.isWaiting = true
    countWait(0)
    if (isTypewriterOn.value) resumeTypewriter()
    patchStory({ choices: [], ...shown })
    scrollToEnd()

    const reply = await readTurn(story.id, body, signal)
    if (signal.aborted) return
    if (!reply.problem && !reply.hasText)
      for (const entry of state.story?.turns ?? []) if (!story.turns.includes(entry)) unplayed.add(entry)
    if (reply.problem) showToast(reply.problem, 'error')
    else unsent.answered()
    waitTimer.stop()
    state.isWaiting = false
    isStreamDone = true
    return { ...reply, signal }
  }

  async function sendTurn(text: string, extra: Partial<StoryTurnRequest> = {}) {
    dropFailed()
    const { story } = state
    if (!story) return 'failed'
    const { id, turns, choices, pitches, god } = story
    const said = god && state.possessed ? turnOf('char', text, state.possessed) : turnOf('user', text)
    if (text) unsent.send(story, text)
    const shown = { turns: text ? [...turns, said] : turns, pitches: extra.pitch_pick ? [] : pitches }
    const reply = await runTurn(story, shown, { message: text, reuse_last_user: false, ...extra })
    if (!reply) return 'left'

    const { hasText, isLost, problem, signal } = reply
    const line = { id, before: playedIn(turns), text }
    if (problem) {
      // After a lost answer the line may still get its turn
      if (hasText || (isLost && !god)) failed.value = { ...line, first: state.story?.turns[turns.length] }
      else patchStory({ turns })
      // The player goes on from where the turn began
      patchStory({ choices, pitches })
      unsent.giveBack(story)
      if (isLost) afterReveal = () => lost.readKept(id, line.before, signal)
      else if (state.story?.state !== story.state) afterReveal ??= () => lost.readAgain(id, false, signal)
    } else if (!hasText) failed.value = line // A notice alone means that the line was no turn
    settle()
    return problem ? 'failed' : 'done'
  }

  /** Has the last answer written anew. */
  async function rewriteAnswer(extra: Partial<StoryTurnRequest>) {
    const unanswered = dropFailed()
    if (unanswered) {
      // The service has no such turn to rewrite
      state.input = withoutFirst(unanswered, state.input)
      return void sendTurn(unanswered, extra)
    }
    const { story } = state
    const last = story?.turns.findLast(({ role }) => role === 'user')
    if (!story || !last) return
    const turns = story.turns.slice(0, story.turns.indexOf(last) + 1)
    const reply = await runTurn(story, { turns }, { message: last.text, reuse_last_user: true, ...extra })
    if (!reply) return

    const { hasText, isLost, problem, signal } = reply
    // A notice alone has left the old answer in place
    if (!problem && !hasText)
      patchStory({ turns: [...story.turns, ...(state.story?.turns.slice(turns.length) ?? [])] })
    if (isLost) afterReveal = () => lost.readRewritten(story.id, signal)
    else afterReveal ??= () => lost.readAgain(story.id, Boolean(problem), signal)
    settle()
  }

  return { sendTurn, rewriteAnswer, resumeTurn, failed, leaveStory, revealing, revealedText, isTypewriterOn }
}
export type TurnStream = ReturnType<typeof useTurnStream>
