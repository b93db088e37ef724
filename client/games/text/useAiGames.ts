/*
 * Holds the whole state of the text games screen and moves it between lobby, setup, play and
 * statistics. Opening or resuming a game goes through turnTo, which clears the previous game and
 * outdates its pending requests. Starts, resumes and reloads of options run one at a time under
 * `isBusy`, and each checks after waiting whether its game is still the current one. The lobby,
 * the life form and the moves keep their own state, merged here into one object that is provided
 * to the components.
 */
import { type InjectionKey, provide, reactive, ref, shallowRef, watch } from 'vue'
import { useRoute, useRouter } from 'vue-router'
import { type Fields, numberOf, textOf } from '../../../contract/fields.ts'
import { textGamePrices } from '../../../contract/money/prices.ts'
import type { AiGameInfo, AiGameStats, PendingAiGame } from '../../../contract/play/textGames.ts'
import { injected } from '../../kit/injected.ts'
import { useBriefly } from '../../kit/useBriefly.ts'
import { useLatest } from '../../kit/useLatest.ts'
import { leaveScreen } from '../../shell/frame/leaveScreen.ts'
import { chosenOf, descriptorOf, optionsOf, statsOf } from './records.ts'
import { openForm, sessionOf } from './session.ts'
import { type Chosen, firstEntries, variantOf } from './setupRules.ts'
import { textGamesClient as client } from './textGamesClient.ts'
import { useLifeForm } from './useLifeForm.ts'
import { useLobby } from './useLobby.ts'
import { useMoves } from './useMoves.ts'

const TOAST_MS = 1900
/** Until the service has told the options of a game, or when it can't. */
const untold = { cost: { open: textGamePrices.opening } }

function createAiGames() {
  const route = useRoute()
  const router = useRouter()
  const lobby = useLobby()
  const view = ref<'list' | 'setup' | 'play' | 'stats'>('list')
  const game = shallowRef<AiGameInfo>()
  const options = shallowRef(optionsOf(untold))
  const chosen = ref<Chosen>({})
  const session = shallowRef(sessionOf({}))
  const stats = shallowRef<AiGameStats>()
  const haveStatsFailed = ref(false)
  const isBusy = ref(false)
  const [toast, showGameToast] = useBriefly('', TOAST_MS)
  /** Outdated whenever another game, or none, becomes the current one. */
  const latestGame = useLatest()
  // Each request keeps the check that was current when it began. turnTo replaces this variable, so
  // the kept check turns false while new work gets a fresh one.
  let isCurrent = latestGame.begin()
  let hasOptions = false
  let wasOpenedByQuery = false

  const lifeForm = useLifeForm(showGameToast)
  const moves = useMoves({ session, isBusy, tell: showGameToast, takeBalance: lobby.takeBalance })

  /** Switches games and resets everything, so that nothing of the previous game is shown or sent with the next. */
  function turnTo(next: AiGameInfo | undefined) {
    isCurrent = latestGame.begin()
    game.value = next
    options.value = optionsOf(untold)
    chosen.value = {}
    hasOptions = false
    session.value = sessionOf({})
  }

  /** False when they didn't arrive, or arrived for a game that is no longer open. */
  async function loadOptions(id: string, isWanted: () => boolean) {
    const reply = await client.options(id).catch(() => undefined)
    if (!isWanted()) return false
    // An error reply is read as a record too: it only lacks these members
    if (!reply?.options && !reply?.cost) {
      // The game stays open with the default prices, and restartGame tries to load the options
      // again because `hasOptions` is still false.
      showGameToast('配置加载失败')
      return false
    }
    options.value = optionsOf(reply)
    // Choices already made win over the first entries. That keeps what the player picked while
    // loading, and what a resumed game was started with.
    chosen.value = { ...firstEntries(options.value), ...chosen.value }
    hasOptions = true
    return true
  }

  async function openGameSetup(next: AiGameInfo) {
    turnTo(next)
    view.value = 'setup'
    // Taken before the first wait. Read after loading the characters, it could belong to a game
    // opened in the meantime.
    const isWanted = isCurrent
    if (lobby.partners.value.length === 0) await lobby.loadCharacters()
    await loadOptions(next.id, isWanted)
  }

  async function whileBusy(failure: string, work: (isWanted: () => boolean) => Promise<unknown>) {
    // A move that the player has left is still answered
    if (isBusy.value) return showGameToast('上一步还在回应，稍等一下')
    isBusy.value = true
    try {
      await work(isCurrent)
    } catch {
      showGameToast(failure)
    } finally {
      isBusy.value = false
    }
  }

  /** The games there were before a start that got no answer. It may have been charged all the same. */
  let gamesBefore: string[] | undefined

  /** True when the lost start has opened a game, which is then played. */
  async function resumePaid(isWanted: () => boolean) {
    // Without a lost start there is nothing to look for, so an ordinary start skips the two
    // requests.
    if (!gamesBefore) return false
    await Promise.all([lobby.loadPendingGames(), lobby.loadGameBalance()])
    // Of the pending games of this kind, one whose session wasn't known before the lost start is
    // taken as the one it opened.
    const paid = lobby.pending.value.find(
      ({ game: id, session_id }) => id === game.value?.id && !gamesBefore?.includes(session_id),
    )
    if (paid) await resume(paid, isWanted)
    return paid !== undefined
  }

  /** The game on screen stays until the new one has started. */
  async function startGameSession(extra: Fields = {}) {
    if (isBusy.value) return
    if (!lobby.partnerId.value) return showGameToast('先选一个角色')
    await whileBusy('网络异常，开局失败', async (isWanted) => {
      const start = { agent_id: lobby.partnerId.value, game: game.value?.id, ...chosen.value, ...extra }
      // A second press after a lost start first looks for the game that may exist by now, so that
      // the player doesn't pay twice.
      if (await resumePaid(isWanted)) return
      // The session on screen is listed too, since the lobby's pending games may have been loaded
      // before it started.
      gamesBefore = [session.value.id, ...lobby.pending.value.map(({ session_id }) => session_id)]
      const reply = await client.start(start).catch(async (failure) => {
        // When the lost game is found it is already being resumed, and the empty reply ends this
        // start. Otherwise the error goes on to whileBusy for its message, and `gamesBefore` stays
        // set for the next attempt.
        if (!(await resumePaid(isWanted))) throw failure
      })
      if (!reply) return
      // Any answer, even a refusal, settles what became of the start.
      gamesBefore = undefined
      if (reply.success !== true) {
        showGameToast(textOf(reply.error) || '开局失败')
        if (reply.need_credits === true) void lobby.loadGameBalance()
        return
      }
      lobby.takeBalance(reply.balance)
      // Left meanwhile: the game is paid for, so the lobby offers it
      if (!isWanted()) return void lobby.loadPendingGames()
      lifeForm.clearLifeForm()
      // What has been spent so far is the opening price, which a start reply gives as `cost`.
      session.value = { ...sessionOf(reply), spent: numberOf(reply.cost) }
      view.value = 'play'
    })
  }

  async function resume(pending: PendingAiGame, isWanted: () => boolean) {
    const reply = await client.resume(pending.session_id)
    if (reply.success !== true) {
      showGameToast(textOf(reply.error) || '这局已经过期了')
      return void lobby.loadPendingGames()
    }
    gamesBefore = undefined
    // This has to come before turnTo, which outdates the check itself.
    if (!isWanted()) return
    const id = textOf(reply.game)
    const name = textOf(reply.game_label) || pending.game_label
    // turnTo empties the choices and the session, so both are filled in afterwards. A game missing
    // from the lobby's list gets a descriptor made from the reply and the pending entry.
    turnTo(
      lobby.games.value.find((one) => one.id === id) ?? {
        id,
        name,
        emoji: pending.emoji || '🎮',
        desc: '',
      },
    )
    lobby.partnerId.value = textOf(reply.agent_id) || lobby.partnerId.value
    chosen.value = chosenOf(reply.chosen)
    const resumed = sessionOf(reply)
    // A life left before its setup was finished comes back with the form as its last message, and
    // the points and talents must be fitted to that form.
    const form = openForm(resumed)
    if (form) lifeForm.fitLifeForm(form)
    session.value = {
      ...resumed,
      id: resumed.id || pending.session_id,
      spent: numberOf(reply.spent, pending.spent),
    }
    view.value = 'play'
  }

  const resumeGameSession = (pending: PendingAiGame) =>
    whileBusy('网络异常，稍后再试', (isWanted) => resume(pending, isWanted))

  async function restartGame(how: 'again' | 'challenge' | 'variant' = 'again') {
    if (isBusy.value) return
    if (!game.value) return backToLobby()
    const { id } = game.value
    // A resumed game has none yet
    if (!hasOptions) await whileBusy('配置加载失败', (isWanted) => loadOptions(id, isWanted))
    // Loading may have failed, or the player may have gone to another game meanwhile. Starting
    // then would use the wrong game or an incomplete selection.
    if (!hasOptions || game.value?.id !== id) return
    if (how === 'variant') chosen.value = variantOf(id, chosen.value, options.value)
    await startGameSession(how === 'challenge' ? { challenge10: true } : {})
  }

  async function finalizeLifeSetup() {
    const form = { alloc: { ...lifeForm.points.value }, talent_ids: [...lifeForm.talentIds.value] }
    // When the move fails the form stays in the messages, so the player can send it again. After a
    // success it is removed from the session as the move left it.
    if (!(await moves.sendGameAction('finalize', '', form))) return
    session.value = {
      ...session.value,
      messages: session.value.messages.filter(({ type }) => type !== 'config'),
    }
  }

  function backToLobby() {
    turnTo(undefined)
    view.value = 'list'
    void lobby.loadPendingGames()
    void lobby.loadGameBalance()
  }

  async function toggleStats() {
    if (view.value === 'stats') {
      view.value = game.value ? 'setup' : 'list'
      if (game.value && !hasOptions) await loadOptions(game.value.id, isCurrent)
      return
    }
    view.value = 'stats'
    stats.value = undefined
    await loadStats()
  }

  async function loadStats() {
    haveStatsFailed.value = false
    // A failed request and a reply without statistics both end up undefined, and so share one
    // failure message.
    stats.value = statsOf((await client.stats().catch(() => undefined))?.stats)
    haveStatsFailed.value = !stats.value
    if (!stats.value) showGameToast('战绩加载失败')
  }

  function aiGamesBack() {
    // From a game the way back is the lobby. From a setup opened by the address it leads off the
    // screen, as the player didn't come through the lobby.
    if (view.value === 'play' || (view.value === 'setup' && !wasOpenedByQuery)) backToLobby()
    else leaveScreen(router)
  }

  async function loadGames() {
    await lobby.loadAiGameList()
    // The current game is added behind the loaded ones: it takes their newer name and emoji if
    // listed, and otherwise keeps its own descriptor.
    if (game.value) game.value = descriptorOf(game.value.id, [...lobby.games.value, game.value])
  }

  watch(
    () => textOf(route.query.game),
    (id) => {
      if (!id) return
      wasOpenedByQuery = true
      void openGameSetup(descriptorOf(id, lobby.games.value))
    },
    { immediate: true },
  )
  void loadGames()
  void lobby.loadGameBalance()
  void lobby.loadPendingGames()
  // The watcher above has already run once by now. With a game in the address, openGameSetup loads
  // the characters itself, and a second request would be wasted.
  if (!wasOpenedByQuery) void lobby.loadCharacters()

  // reactive unwraps the refs, so components read and set `screen.view` without `.value`.
  // Destructuring the object would lose that link.
  return reactive({
    ...lobby,
    ...lifeForm,
    ...moves,
    view,
    game,
    options,
    chosen,
    session,
    stats,
    haveStatsFailed,
    loadStats,
    isBusy,
    toast,
    openGameSetup,
    startGameSession,
    resumeGameSession,
    restartGame,
    finalizeLifeSetup,
    backToLobby,
    toggleStats,
    aiGamesBack,
  })
}

const key: InjectionKey<ReturnType<typeof createAiGames>> = Symbol('aiGames')

/**
 * Called once by the screen's top component during its setup, since it relies on provide and the
 * router. Components below it reach the same object through useAiGames.
 */
export function provideAiGames() {
  const screen = createAiGames()
  provide(key, screen)
  return screen
}

export const useAiGames = () => injected(key)
