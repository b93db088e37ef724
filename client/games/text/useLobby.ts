import { ref, shallowRef } from 'vue'
import type { Fields } from '../../../contract/fields.ts'
import { creditsBalanceOf } from '../../../contract/money/moneyReplies.ts'
import { type AiGameInfo, type PendingAiGame, textGames } from '../../../contract/play/textGames.ts'
import { useLatest } from '../../kit/useLatest.ts'
import { gamesOf, type Partner, partnersOf, pendingOf } from './records.ts'
import { textGamesClient as client } from './textGamesClient.ts'

/** Each of these loads has something to fall back on, so a failure reads as an empty reply. */
const orEmpty = (reply: Promise<Fields>) => reply.catch((): Fields => ({}))

/** The lists and the balance of the screen. The balance is its own: the shell's user record isn't touched. */
export function useLobby() {
  const games = shallowRef<AiGameInfo[]>([])
  const isLoading = ref(true)
  const partners = shallowRef<Partner[]>([])
  const partnerId = ref('')
  /** The characters whose picture didn't load. */
  const brokenPictures = ref(new Set<string>())
  const pending = shallowRef<PendingAiGame[]>([])
  const balance = ref<number>()
  const latestBalance = useLatest()

  async function loadAiGameList() {
    isLoading.value = true
    const loaded = gamesOf((await orEmpty(client.list())).games)
    games.value = loaded.length > 0 ? loaded : [...textGames]
    isLoading.value = false
  }

  async function loadCharacters() {
    partners.value = partnersOf((await orEmpty(client.characters())).agents)
    partnerId.value ||= partners.value[0]?.id ?? ''
  }

  async function loadPendingGames() {
    const { sessions } = await orEmpty(client.pending())
    if (sessions) pending.value = pendingOf(sessions)
  }

  async function loadGameBalance() {
    const isLatest = latestBalance.begin()
    const known = creditsBalanceOf(await orEmpty(client.credits()))
    if (known && isLatest()) takeBalance(known.credits)
  }

  /** Shows the balance that a reply carries, and asks for it when it carries none. */
  function takeBalance(given: unknown) {
    if (typeof given !== 'number') return void loadGameBalance()
    latestBalance.cancel()
    balance.value = Math.round(given * 10) / 10
  }

  return {
    games,
    isLoading,
    partners,
    partnerId,
    brokenPictures,
    pending,
    balance,
    loadAiGameList,
    loadCharacters,
    loadPendingGames,
    loadGameBalance,
    takeBalance,
  }
}
