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
import { withoutFirst } from './unsentLine.ts'
import { useLostTurn } from './useLostTurn.ts'
import { useUnsent } from './useUnsent.ts'

/** `failed` is a turn that broke off before any narration or line, `broken` one that did so later. */
type TurnResult = 'done' | 'failed' | 'broken' | 'left'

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
  let afterReveal: (() => Promise<void>) | undefined

  const append = (turn: StoryTurn) => patchStory({ turns: [...(state.story?.turns ?? []), turn] })

  const reveal = createReveal(useTimeout(), {
    begin(turn) {
      state.isWaiting = false
      revealing.value = turn
      revealedText.value = ''
      append(turn)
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
    const reply: { hasText: boolean; isLost?: boolean; isOutdated?: boolean; problem?: string } = {
      hasText: false,
    }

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
      reply.problem = textOf(recordOf(await response.json().catch(() => undefined)).error) || '出错了'
      reply.isOutdated = response.status === 409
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

  async function sendTurn(
    text: string,
    isRewrite = false,
    extra: Partial<StoryTurnRequest> = {},
  ): Promise<TurnResult> {
    const unanswered = dropFailed()
    if (isRewrite && unanswered) {
      // The service has no such turn to rewrite
      state.input = withoutFirst(unanswered, state.input)
      return sendTurn(unanswered, false, extra)
    }
    const { story } = state
    const last = story?.turns.findLastIndex(({ role }) => role === 'user') ?? -1
    if (!story || (isRewrite && last < 0)) return 'failed'
    const message = isRewrite ? (story.turns[last]?.text ?? '') : text
    const { turn_count, turn_id } = story
    const body = {
      message,
      reuse_last_user: isRewrite,
      director: state.isDirector,
      turn_count,
      turn_id,
      attach: story.state?.attach,
      ...extra,
    }
    joined.turnSent?.(body)

    resetTurn()
    failed.value = undefined
    if (message && !isRewrite) unsent.send(story, message)
    request = new AbortController()
    const { signal } = request
    state.isBusy = state.isWaiting = true
    countWait(0)
    if (isTypewriterOn.value) resumeTypewriter()
    patchStory({ choices: [], turns: isRewrite ? story.turns.slice(0, last + 1) : story.turns })
    if (extra.pitch_pick) patchStory({ pitches: [] })
    if (!isRewrite && message)
      append(
        story.god && state.possessed ? turnOf('char', message, state.possessed) : turnOf('user', message),
      )
    scrollToEnd()

    const { hasText, isLost, isOutdated, problem } = await readTurn(story.id, body, signal)
    if (signal.aborted) return 'left'
    if (problem) showToast(problem, 'error')
    if (!isRewrite) {
      const before = story.turns.length
      const first = problem ? state.story?.turns[before] : undefined
      // After a lost answer the line may still get its turn
      if (problem && !hasText && (!isLost || story.god)) patchStory({ turns: story.turns })
      // A notice alone means that the line was no turn
      else if (problem || !hasText) failed.value = { id: story.id, before, text: message, first }
      if (problem) {
        // The player goes on from where the turn began
        if (!story.god) patchStory({ choices: story.choices, pitches: story.pitches })
        unsent.giveBack(story)
      }
    }
    if (!problem) unsent.answered()
    if (isOutdated) afterReveal = () => lost.catchUp(story.id, signal)
    else if (isLost)
      afterReveal = () =>
        isRewrite ? lost.readRewritten(story.id, signal) : lost.readKept(story.id, story.turns.length, signal)
    else if (isRewrite || (problem && state.story?.state !== story.state))
      afterReveal = () => lost.readAgain(story.id, isRewrite && Boolean(problem), signal)
    // A rewrite that was answered by a notice alone has left the old answer in place
    if (isRewrite && !problem && !hasText)
      patchStory({ turns: [...story.turns, ...(state.story?.turns.slice(last + 1) ?? [])] })
    waitTimer.stop()
    state.isWaiting = false
    isStreamDone = true
    settle()
    return problem ? (hasText ? 'broken' : 'failed') : 'done'
  }

  return { sendTurn, resumeTurn, failed, leaveStory, revealing, revealedText, isTypewriterOn }
}
export type TurnStream = ReturnType<typeof useTurnStream>
