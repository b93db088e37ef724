// Possession rooms: starting one, and the player's actions, which wait here until a turn takes them.
import { computed, shallowReactive, watch } from 'vue'
import type { StoryPreset } from '../../../contract/play/story.ts'
import { useLoad } from '../../kit/useLoad.ts'
import { showToast } from '../../shell/notices/notices.ts'
import { Refusal } from '../../shell/requests/replies.ts'
import type { StoryCore } from '../page/pageState.ts'
import type { StoryWays } from '../page/useOpenStory.ts'
import { storyClient } from '../storyClient.ts'
import { playedIn } from '../turns/unsentLine.ts'
import type { TurnStream } from '../turns/useTurnStream.ts'
import { logGodEvent, logSentTurn } from './godLog.ts'
import { emptyHand, keepHand, keptHand, notTaken, type SideAction } from './hand.ts'
import { LAYERS, linesLeft, MOST_LINES } from './roomRules.ts'

/** What the service couldn't take with the next turn would be lost. */
const NO_MORE = '剩下的次数都攒着了，先把攒下的发出去'

const alreadyHeld: Record<SideAction, string> = {
  whisper: '这一轮已经吹过一句了，先点「继续看」发出去',
  plant: '这一轮已经放过一个念头了，先点「继续看」发出去',
}

/**
 * Hooks set on `joined` and the returned actions work on the one `pending` hand: the queue
 * functions fill it, `continueWatching` sends it as a turn, and `turnFound` strikes out what the
 * story already holds.
 */
export function useRoom(
  { state, panels, joined, scrollToEnd }: StoryCore,
  { showView, startStory }: StoryWays,
  { sendTurn }: TurnStream,
  attachAs: (name: string) => Promise<void>,
) {
  const { data: rooms, isLoading: isLoadingRooms, load: loadRooms } = useLoad(storyClient.rooms, [])
  const pending = shallowReactive(emptyHand())
  /** How many entries stood in the transcript when the last turn was sent. */
  let entriesBefore = 0
  // Cards and lines draw on the same budget: with a budget of 3 and both cards held, the count is
  // 2 and at most one line can still be queued.
  const cardCount = computed(() => [pending.whisper, pending.plant].filter(Boolean).length)
  /** The room's score while the player may act. */
  const idleGod = () => (state.isBusy ? undefined : state.story?.god)

  // Pending lines belong to the possessed character, so they are dropped whenever the possession ends
  watch(
    () => state.possessed,
    () => (pending.lines = []),
    { flush: 'sync' },
  )

  joined.waitingLines = () => pending.lines
  // Filled in place, because the watchers and the returned object hold this very `pending`.
  joined.storyChanged = () => Object.assign(pending, emptyHand())

  // Runs synchronously, so the count and a room's kept hand belong to the new story before the
  // code that changed it goes on.
  watch(
    () => state.story?.id,
    () => {
      const { story } = state
      entriesBefore = story?.turns.length ?? 0
      if (story?.god) Object.assign(pending, keptHand(story))
    },
    { flush: 'sync' },
  )
  // Callers that have waited for a turn pass the id they started with. If another story is open by
  // then, nothing is written, so its hand can't land under the wrong id.
  const keepPending = (id = state.story?.id) => id && id === state.story?.id && keepHand(id, pending)
  /** What a turn is to take stays on the device until the turn is whole, beside what is typed meanwhile. */
  function keepTyped() {
    const { story } = state
    if (!story) return
    const kept = keptHand(story)
    const { side, sideText, direction } = pending
    // Lines and cards come from the device copy, since `continueWatching` has already emptied them
    // in `pending`. An empty direction falls back to the kept one for the same reason:
    // `sendDirection` clears it before sending.
    keepHand(story.id, { ...kept, side, sideText, direction: direction || kept.direction })
  }
  // Writing the whole hand during a turn would overwrite the device copy with the emptied one, so
  // a busy story keeps only what is being typed.
  watch([pending, () => state.isBusy], () => (state.isBusy ? keepTyped() : keepPending()))

  joined.openRooms = () => {
    showView('godrooms')
    // An empty list is loaded again at each opening, so a load that failed gets another chance.
    if (rooms.value.length === 0) void loadRooms()
  }

  joined.turnSent = (request) => {
    // Entries marked as unplayed are left out of the count, because `turnFound` uses it as an
    // index into the turns of the story.
    entriesBefore = playedIn(state.story?.turns ?? [])
    if (state.story?.god) logSentTurn(state.story.god, request)
  }

  /** What was said must not be said, and paid, again. */
  joined.turnFound = () => {
    const { story } = state
    if (!story?.god) return
    // One entry may hold several lines, as `continueWatching` joins them with line breaks. With
    // the new entry "A\nB" and the queue [A, C], only C goes on waiting.
    const said = story.turns.slice(entriesBefore).flatMap(({ text }) => text.split('\n'))
    pending.lines = pending.lines.filter((line) => !said.includes(line))
    Object.assign(pending, notTaken(pending, story))
    keepPending()
    // Must come before the assignment below: changing `possessed` empties `pending.lines` at once
    // through the synchronous watcher. Lines left over from a lost body move to the input, unless
    // something is typed there.
    if (state.possessed !== story.god.attach) state.input ||= pending.lines.join('\n')
    state.possessed = story.god.attach
  }

  joined.eventTaken = (event) => {
    const god = state.story?.god
    if (!god) return
    if (event.type === 'god_end') logGodEvent(god, 'end', { ending: event.ending ?? '' })
    if (event.type !== 'god') return
    logGodEvent(god, 'god', { attached: god.attach, detached: event.detached })
    if (!event.detached) return
    // This also drops the waiting lines, through the watcher on `possessed`.
    state.possessed = ''
    showToast(
      god.budget <= 0 ? '这一局的话借完了，TA 的身体把你挤出来了' : '三句说完了，TA 的身体把你挤出来了',
    )
  }

  async function startRoom({ id }: StoryPreset) {
    if (state.isCreating) return
    showToast('正在铺开这间屋子…')
    await startStory(async () => {
      const started = await storyClient.startRoom(id)
      // Throwing inside the callback skips the clearing of the input, so what the player typed
      // outlasts a room that didn't open.
      if (!started.story) throw new Refusal({ error: '这间没打开' })
      state.input = ''
      return started
    }, '这间没打开，再试一次')
  }

  async function possess(name: string) {
    if (!idleGod()) return
    const id = state.story?.id
    await attachAs(name)
    const { story } = state
    // While the request ran, the player may have opened another story, or the attachment may not
    // have come about. Only the same story with this name attached counts as possession.
    if (!story?.god || story.id !== id || story.state?.attach !== name) return
    state.possessed = name
    pending.picked = ''
    logGodEvent(story.god, 'attach', { who: name })
  }

  async function releaseBody() {
    if (!idleGod()) return
    // Clearing `possessed` would drop these lines, so they have to be spoken or removed first.
    if (pending.lines.length > 0) return showToast(`还有 ${pending.lines.length} 句没说出口，先点「说出去」`)
    state.possessed = ''
    await attachAs('')
  }

  function pickGodTarget(name: string) {
    if (!idleGod()) return
    if (state.possessed || pending.side) showToast('先松开现在这个人，才能换下一个')
    else pending.picked = name
  }

  // Opens a draft for one person. Each action has a single slot, so a second whisper or plant has
  // to wait until the first is sent or cleared.
  function startSide(action: SideAction, name: string) {
    pending.picked = ''
    if (pending[action]) showToast(alreadyHeld[action])
    else Object.assign(pending, { side: { action, name }, sideText: '' })
  }

  function cancelSide() {
    pending.side = undefined
    pending.sideText = ''
  }

  function queueSideCard() {
    const god = idleGod()
    const text = pending.sideText.trim()
    const { side } = pending
    if (!god || !text || !side) return
    if (god.budget <= 0) return showToast('这一局没有介入额度了，只能看')
    if (pending[side.action]) return
    // The new card needs one free unit of the budget: with a budget of 3, one card and two lines
    // already use it up, and the card is refused.
    if (god.budget <= cardCount.value + pending.lines.length) return showToast(NO_MORE)
    pending[side.action] = { name: side.name, text }
    keepPending()
    cancelSide()
    showToast('先攒着，点「继续看」一起发出去')
  }

  function clearSideCards() {
    pending.whisper = pending.plant = null
    keepPending()
  }

  function queueBorrowedLine() {
    const god = idleGod()
    // The service tells the lines of a turn apart by their line breaks
    const line = state.input
      .split('\n')
      .map((part) => part.trim())
      .filter(Boolean)
      .join(' ')
    if (!god || !line) return
    if (linesLeft(god) <= 0) return showToast('这一局借完了，只能看')
    if (pending.lines.length >= MOST_LINES) return showToast('最多攒三句，先点「说出去」把话讲完')
    // Both limits hold at once: with three lines left, a budget of 2 and one card held, the
    // smaller number is 1, so a second line is refused.
    if (pending.lines.length >= Math.min(linesLeft(god), god.budget - cardCount.value))
      return showToast(NO_MORE)
    state.input = ''
    // `pending` is shallow, so pushing into the array would go unnoticed by the view and the
    // watchers. A new array is assigned instead.
    pending.lines = [...pending.lines, line]
    scrollToEnd()
  }

  function removeQueuedLine(index: number) {
    if (!state.isBusy) pending.lines = pending.lines.toSpliced(index, 1)
  }

  async function continueWatching() {
    if (!idleGod()) return
    // Taken before the wait, so that `keepPending` can tell whether the same story is still open
    // afterwards.
    const id = state.story?.id
    const { lines, whisper, plant } = pending
    if (lines.length === 0 && !whisper && !plant) return void sendTurn('', { advance: true })
    // The hand is emptied before sending so that new actions start from nothing; the local copies
    // bring it back if the turn fails.
    pending.lines = []
    // On the device they stay until the turn is whole
    pending.whisper = pending.plant = null
    const result = await sendTurn(lines.join('\n'), { count: lines.length, whisper, plant })
    // Now the emptied hand replaces the device copy, which had kept the sent lines and cards
    // during the turn.
    if (result === 'done') keepPending(id)
    // The service has taken nothing, or will show what it took: all wait again
    if (result === 'failed') Object.assign(pending, { lines, whisper, plant })
  }

  function breakTruth() {
    // Without an idle room the layer counts as 0, so nothing is revealed while a turn runs.
    if ((idleGod()?.layer ?? 0) >= LAYERS) void sendTurn('', { reveal: true })
  }

  async function sendDirection() {
    const direct = pending.direction.trim()
    const id = state.story?.id
    if (!direct || (idleGod()?.direct_left ?? 0) <= 0) return
    pending.direction = ''
    panels.direction = false
    const result = await sendTurn('', { direct })
    if (result === 'done') keepPending(id)
    // Puts the direction back only where the player hasn't begun a new one in the meantime.
    if (result === 'failed') pending.direction ||= direct
  }

  return {
    rooms,
    isLoadingRooms,
    pending,
    cardCount,
    startRoom,
    possess,
    releaseBody,
    pickGodTarget,
    startWhisper: (name: string) => startSide('whisper', name),
    startPlant: (name: string) => startSide('plant', name),
    cancelSide,
    queueSideCard,
    clearSideCards,
    queueBorrowedLine,
    removeQueuedLine,
    continueWatching,
    breakTruth,
    sendDirection,
  }
}
