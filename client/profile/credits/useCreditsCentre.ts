/*
 * Holds the state behind the credits centre: login, balance, orders, the two logs and the check-in
 * status. It starts from cached values so that there is something to show at once, then asks on
 * mounting who is logged in and loads everything in parallel. Each loader leaves its old value
 * standing when its request brings nothing usable. `userName` ties the kept balance to an account,
 * so it is set before the loads begin.
 */
import { computed, onMounted, ref, shallowRef } from 'vue'
import { type Fields, numberOf } from '../../../contract/fields.ts'
import type { CheckinStatus } from '../../../contract/money/checkin.ts'
import { useNewDay } from '../../kit/useNewDay.ts'
import { showToast } from '../../shell/notices/notices.ts'
import { cacheGet, cachePut } from '../../shell/stores/answerCache.ts'
import { refreshCredits } from '../../shell/stores/userStore.ts'
import {
  creditsRequest,
  fetchCheckinStatus,
  fetchLoginStatus,
  loadQuietly,
  REFRESH_FAILED,
} from '../creditsRequest.ts'
import { ordersOf } from '../payment/orders.ts'
import { confirmedName, keepBalance, keepConfirmedName, keptBalance, profilePhone } from './centreCache.ts'
import { entriesOf, fetchLedger, type LedgerEntry, WEEK_MS } from './ledger.ts'

const LISTS_KEPT_MS = 120_000

/** The login, the balance and the lists of the credits centre. */
export function useCreditsCentre() {
  const shellCredits = cacheGet('credits_balance')
  // The shell's cached figure comes first, then the kept balance, then nothing. The shell's entry
  // holds just the total, so `topup` and `daily` read 0 until a full reply arrives.
  const balanceReply = shallowRef<Fields>(shellCredits ? { credits: shellCredits } : (keptBalance('') ?? {}))
  const orders = shallowRef(ordersOf(cacheGet('credits_orders', LISTS_KEPT_MS)))
  const olderLog = shallowRef(entriesOf(cacheGet('credits_log', LISTS_KEPT_MS)))
  const ledger = shallowRef<LedgerEntry[]>([])
  const checkinStatus = ref<CheckinStatus>()
  const isRefreshing = ref(false)
  let userName = confirmedName()
  const isLoggedIn = ref(Boolean(userName))

  const balance = computed(() => {
    const { credits, topup, daily } = balanceReply.value
    return { credits: numberOf(credits, 0), topup: numberOf(topup, 0), daily: numberOf(daily, 0) }
  })

  /** Whether the service told the balance. */
  async function loadBalance() {
    const reply = await creditsRequest('GET', '/api/user/credits').catch(() => undefined)
    if (!reply || reply.success === false) {
      // The fallbacks go from the balance kept for this user, to the refusing reply itself, to
      // what is already shown.
      balanceReply.value = keptBalance(userName) ?? reply ?? balanceReply.value
      return false
    }
    balanceReply.value = reply
    // A reply without `credits` is shown but not kept, so it can't replace a usable kept balance.
    if (reply.credits !== undefined) keepBalance(userName, reply)
    return true
  }

  async function loadCheckinStatus() {
    checkinStatus.value = (await fetchCheckinStatus()) ?? checkinStatus.value
  }

  useNewDay(() => {
    // Cleared before the reload, so that yesterday's check-in doesn't pass for today's if the
    // request fails.
    checkinStatus.value = undefined
    if (isLoggedIn.value) void loadCheckinStatus()
  })

  async function loadOrders() {
    const reply = await loadQuietly('/api/afdian/alipay-orders')
    if (!reply.orders) return
    orders.value = ordersOf(reply.orders)
    cachePut('credits_orders', reply.orders)
  }

  async function loadOlderLog() {
    const { log } = await loadQuietly('/api/afdian/credits-log')
    const entries = entriesOf(log)
    // A failed load and an empty log look the same here, and both leave the list and its cache
    // entry untouched.
    if (!entries.length) return
    olderLog.value = entries
    // Caches the raw log, not the parsed entries, because the start-up read runs it through
    // `entriesOf` again.
    cachePut('credits_log', log)
  }

  async function loadLedger() {
    const entries = await fetchLedger(Date.now() - WEEK_MS)
    if (entries?.length) ledger.value = entries
  }

  // `refresh` takes the first result as the balance's, so `loadBalance` has to stay first.
  const loadAll = () =>
    Promise.all([loadBalance(), loadCheckinStatus(), loadOrders(), loadOlderLog(), loadLedger()])

  async function logInAs(name: string) {
    // Must precede `loadAll`: `loadBalance` reads and writes the kept balance under this name.
    userName = name
    isLoggedIn.value = true
    await loadAll()
  }

  onMounted(async () => {
    const status = await fetchLoginStatus()
    if (status.logged_in) {
      keepConfirmedName(status.username)
      return logInAs(status.username)
    }
    const name = confirmedName() || profilePhone()
    if (!isLoggedIn.value && name) await logInAs(name)
  })

  async function refresh() {
    isRefreshing.value = true
    // Just the balance decides which toast appears; the other lists may have failed quietly.
    const [isFresh] = await loadAll()
    if (isFresh) showToast('积分已刷新', 'success')
    else showToast(REFRESH_FAILED, 'error')
    isRefreshing.value = false
  }

  /** After a reward or a charge: the balance here, the ledger that explains it, and the figure of the other screens. */
  async function showNewBalance() {
    // Not awaited, so callers wait for the balance without waiting for the ledger's pages.
    void loadLedger()
    await loadBalance()
    void refreshCredits()
  }

  return {
    isLoggedIn,
    balance,
    orders,
    olderLog,
    ledger,
    checkinStatus,
    isRefreshing,
    loadCheckinStatus,
    showNewBalance,
    refresh,
  }
}

export type CreditsCentre = ReturnType<typeof useCreditsCentre>
