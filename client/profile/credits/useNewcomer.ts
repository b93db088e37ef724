/*
 * Reads whether the newcomer gift is on offer and claims it. A claim always reads the status
 * again, which settles what happened when the claim's own answer is missing, and then has the
 * caller renew the balance through `showNewBalance`.
 */
import { reactive, ref } from 'vue'
import { numberOf, textOf } from '../../../contract/fields.ts'
import { newcomerGift } from '../../../contract/money/credits.ts'
import { showToast } from '../../shell/notices/notices.ts'
import { onceToday } from '../../shell/requests/openRequests.ts'
import { creditsRequest, loadQuietly } from '../creditsRequest.ts'

interface NewcomerStatus {
  isEligible: boolean
  claimed: number
  most: number
  canClaimToday: boolean
}

export function useNewcomer(showNewBalance: () => Promise<void>) {
  const status = ref<NewcomerStatus>()
  const isOffered = ref(true)
  const isClaiming = ref(false)

  async function load() {
    const reply = await loadQuietly('/api/afdian/activity/newcomer-status')
    // A failed load arrives as an empty reply and ends here too; `isOffered` then keeps its last
    // value.
    if (reply.eligible === undefined) {
      status.value = undefined
      return
    }
    status.value = {
      isEligible: Boolean(reply.eligible),
      claimed: numberOf(reply.total_claimed, 0),
      most: numberOf(reply.max_claims, 1),
      canClaimToday: Boolean(reply.can_claim_today),
    }
    isOffered.value = status.value.isEligible && status.value.claimed < status.value.most
  }

  async function claim() {
    isClaiming.value = true
    // Has to be taken before the claim, since `load` overwrites the status.
    const before = status.value?.claimed
    const path = '/api/afdian/activity/newcomer-claim'
    const reply = await creditsRequest(onceToday('newcomer-claim'), 'POST', path, {}).catch(() => undefined)
    // Also after a failure: the answer may have got lost, or another device was faster
    await load()
    // A reply decides by itself. Without one, a risen count proves the claim: 1 before and 2 after
    // means it was given. If the earlier count is unknown, or the status can't be read again, it
    // counts as failed.
    const isGiven = reply ? reply.success : before !== undefined && (status.value?.claimed ?? 0) > before
    if (isGiven) showToast(`领取成功 +${newcomerGift.credits} 积分`, 'success')
    else showToast(textOf(reply?.error) || '领取失败', 'error')
    await showNewBalance()
    isClaiming.value = false
  }
  return reactive({ status, isOffered, isClaiming, load, claim })
}

export type Newcomer = ReturnType<typeof useNewcomer>
