/*
 * Feeds the ledger page with the balance, the entries, today's net change and the check-in. One
 * `load` reads the three sources in turn, and runs on mounting, on a new day, after a check-in and
 * after a failed one. A source that fails keeps its previous value.
 */
import { computed, onMounted, ref, shallowRef } from 'vue'
import { numberOf } from '../../../contract/fields.ts'
import type { CheckinStatus } from '../../../contract/money/checkin.ts'
import { creditsBalanceOf } from '../../../contract/money/moneyReplies.ts'
import { dayStart } from '../../kit/time.ts'
import { useNewDay } from '../../kit/useNewDay.ts'
import { onceToday } from '../../shell/requests/openRequests.ts'
import { refreshCredits } from '../../shell/stores/userStore.ts'
import { creditsRequest, fetchCheckinStatus } from '../creditsRequest.ts'
import { changeSince, fetchLedger, type LedgerEntry } from './ledger.ts'
import { refusalLine, useAction } from './useAction.ts'

export function useCreditsDetail() {
  const credits = ref(0)
  const ledger = shallowRef<LedgerEntry[]>([])
  const status = ref<CheckinStatus>()
  const isLoading = ref(true)
  const signing = useAction(load)
  // The clock isn't reactive, so the start of the day is taken anew when the ledger is replaced;
  // the reload on a new day does that.
  const todaysChange = computed(() => changeSince(ledger.value, dayStart(Date.now())))

  async function load() {
    isLoading.value = true
    const balance = creditsBalanceOf(await creditsRequest('GET', '/api/user/credits').catch(() => undefined))
    credits.value = balance?.credits ?? credits.value
    // An empty ledger replaces the old one; just undefined, for a failed page, keeps it.
    ledger.value = (await fetchLedger(dayStart(Date.now()))) ?? ledger.value
    status.value = (await fetchCheckinStatus()) ?? status.value
    isLoading.value = false
  }

  async function checkIn() {
    if (status.value?.checked_in_today) return
    await signing.run(async () => {
      const reply = await creditsRequest(onceToday('checkin'), 'POST', '/api/afdian/checkin', {})
      if (!reply.ok) return signing.fail(refusalLine(reply, '签到失败'))
      signing.tell(`✅ 签到成功 +${numberOf(reply.reward, 0)} 积分`)
      void refreshCredits()
      // Awaited inside the action, so `signing` stays busy until the new figures have been asked
      // for.
      await load()
    })
  }

  onMounted(load)
  useNewDay(() => {
    status.value = undefined
    void load()
  })
  return { credits, ledger, status, isLoading, todaysChange, signing, checkIn }
}
