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
import { sleep } from '../../kit/time.ts'
import { useTimeout } from '../../kit/useTimeout.ts'
import { showToast } from '../../shell/notices/notices.ts'
import { restoreAmbientLevel } from '../ambient/ambientPlayer.ts'
import type { StoryCore } from '../page/pageState.ts'
import { eventOf } from '../records.ts'
import { forgetLost, storyClient } from '../storyClient.ts'
import { chapterEndCardOf, foldEvent, turnOf } from './foldEvent.ts'
import { createReveal } from './reveal.ts'
import { resumeTypewriter, typewriterClick } from './typewriterClick.ts'
import { forgetLine, keepLine, keptLine, keptText } from './unsentLine.ts'

/** How often, and how many times, the service is asked for a turn whose connection was lost. */
const LOOK_MS = 3000
const MOST_LOOKS = 30

/** `failed` is a turn that broke off before any narration or line, `broken` one that did so later. */
type TurnResult = 'done' | 'failed' | 'broken' | 'left'

export function useTurnStream({ state, panels, joined, transcript, patchStory, scrollToEnd }: StoryCore) {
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
  /**
   * What is still shown of the last line, when no turn came of it: the service may not have it. `before` counts the entries
   * that stood before it. Those from `first` on go when the next line is sent.
   */
  const failed = shallowRef<{ id: string; before: number; text: string; first?: StoryTurn }>()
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

  /** Text that wasn't sent stays with its story. */
  function leaveStory() {
    const unsent = [...(joined.waitingLines?.() ?? []), state.input].filter((line) => line.trim()).join('\n')
    if (state.story && unsent) keepLine(state.story.id, unsent)
    state.input = ''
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
  async function awaitTurn(
    id: string,
    isWritten: (story: StoryRecord) => boolean,
    signal: AbortSignal,
    onFound = joined.turnFound,
  ) {
    for (let looks = 0; looks < MOST_LOOKS && !signal.aborted; looks++) {
      const story = await storyClient.read(id).catch(() => undefined)
      if (signal.aborted) return false
      if (story && isWritten(story)) {
        forgetLost(id)
        showAfterLoss(story, id)
        showChapterEnd(story)
        onFound?.()
        scrollToEnd()
        return true
      }
      await sleep(LOOK_MS)
    }
    return false
  }

  /** Text that was typed after it stays. */
  function takeFromInput(line: string) {
    if (`${state.input}\n`.startsWith(`${line}\n`)) state.input = state.input.slice(line.length + 1)
  }

  async function readKept(id: string, before: number, signal: AbortSignal) {
    const line = keptText(id)
    await readAgain(id, false, signal)
    if (!(await awaitTurn(id, ({ turns }) => turns.length > before, signal))) return
    failed.value = undefined
    takeFromInput(line)
    forgetLine(id)
  }

  /** The player goes on from where the turn began, with its words in the input and the same choices. */
  function giveBack({ id, choices, pitches }: StoryRecord, line: string) {
    patchStory({ choices, pitches })
    if ([...choices, ...pitches].includes(line)) forgetLine(id)
    else state.input = [line, state.input].filter(Boolean).join('\n')
  }

  /** What is still shown of a turn that broke off goes; its line, if there was such a turn. */
  function dropFailed() {
    const turns = state.story?.turns ?? []
    const { first, text } = failed.value ?? {}
    if (!first || !turns.includes(first)) return
    patchStory({ turns: turns.slice(0, turns.indexOf(first)) })
    return text
  }

  /** The old answer stands until the new one is written. */
  async function readRewritten(id: string, signal: AbortSignal) {
    await readAgain(id, true, signal)
    const textOfAll = ({ turns }: StoryRecord) => turns.map(({ text }) => text).join('\n')
    const old = state.story && textOfAll(state.story)
    await awaitTurn(id, (story) => textOfAll(story) !== old, signal)
  }

  /**
   * The story has changed, or an earlier turn is still being written: it is shown as it is, and then with that turn. The
   * line that was typed waits in the input, unless that turn is its own.
   */
  async function catchUp({ id, choices }: StoryRecord, signal: AbortSignal) {
    if (choices.includes(keptText(id))) forgetLine(id)
    function takeStory() {
      const { story } = state
      if (story?.god) joined.turnFound?.()
      else if (story && keptLine(story)) state.input ||= keptText(id)
      else if (state.input === keptText(id)) state.input = ''
    }
    await awaitTurn(id, () => true, signal, takeStory)
    if (state.story?.status === 'writing')
      await awaitTurn(id, ({ status }) => status !== 'writing', signal, takeStory)
  }

  /** Brings back the line of a turn that was left or failed, and whatever the service is still writing. */
  function resumeTurn(story: StoryRecord) {
    showChapterEnd(story)
    const line = keptLine(story)
    if (line) state.input ||= line
    else forgetLine(story.id)
    if (story.status !== 'writing') return
    request = new AbortController()
    const { signal } = request
    void (line
      ? readKept(story.id, story.turns.length, signal)
      : awaitTurn(story.id, ({ status }) => status !== 'writing', signal))
  }

  async function sendTurn(
    text: string,
    isRewrite = false,
    extra: Partial<StoryTurnRequest> = {},
  ): Promise<TurnResult> {
    const unanswered = dropFailed()
    if (isRewrite && unanswered) {
      // The service has no such turn to rewrite
      takeFromInput(unanswered)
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
    if (message && !isRewrite) keepLine(story.id, message)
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
      if (problem && !isOutdated && !story.god) giveBack(story, message)
    }
    if (!problem) forgetLine(story.id)
    if (isOutdated) afterReveal = () => catchUp(story, signal)
    else if (isLost)
      afterReveal = () =>
        isRewrite ? readRewritten(story.id, signal) : readKept(story.id, story.turns.length, signal)
    else if (isRewrite || (problem && state.story?.state !== story.state))
      afterReveal = () => readAgain(story.id, isRewrite && Boolean(problem), signal)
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
