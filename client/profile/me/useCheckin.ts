/*
 * Runs a daily check-in from one status, which comes from the device's cache or from the service.
 * The label, the text lines and the permission to tap are computed from that status, so changing
 * it updates them together. A tap sends either a check-in or a repair, and the status is then read
 * again whether the step worked or not. A refusal that tells of a broken streak can also mark the
 * status by itself.
 */
import { computed, ref } from 'vue'
import { type Fields, numberOf, recordOf, textOf } from '../../../contract/fields.ts'
import { type CheckinStatus, checkinStatusOf } from '../../../contract/money/checkin.ts'
import { REPAIR_COST } from '../../../contract/money/prices.ts'
import { emptyText, figureText } from '../../kit/failedLoads.ts'
import { deviceStorage } from '../../kit/storage.ts'
import { localDate } from '../../kit/time.ts'
import { useNewDay } from '../../kit/useNewDay.ts'
import { showToast } from '../../shell/notices/notices.ts'
import { onceToday } from '../../shell/requests/openRequests.ts'
import { reloadCredits } from '../../shell/stores/userStore.ts'
import { creditsRequest, fetchCheckinStatus } from '../creditsRequest.ts'

const CACHE_KEY = 'me_checkin_cache_v1'

/**
 * A `checked_in_today` from yesterday would block today's tap, so an entry with another date gives
 * undefined.
 */
function todaysStatus() {
  const { date, status } = recordOf(deviceStorage.json(CACHE_KEY))
  return date === localDate() ? checkinStatusOf(status) : undefined
}

/** An answer that isn't JSON counts as a refusal without words. */
const post = (step: 'checkin' | 'checkin-repair') =>
  creditsRequest(onceToday(step), 'POST', `/api/afdian/${step}`, {}).catch((failure): Fields => {
    if (failure instanceof SyntaxError) return {}
    // Other failures go on to `tap`, which tells them as a network error.
    throw failure
  })

/** The me page's check-in button, which repairs a broken streak too. */
export function useCheckin() {
  const status = ref(todaysStatus())
  const isBusy = ref(false)
  const isCheckedIn = computed(() => Boolean(status.value?.checked_in_today))
  // A finished check-in outweighs a broken streak, so the repair isn't offered again on the same
  // day.
  const isRepairable = computed(
    () => !isCheckedIn.value && Boolean(status.value?.streak_broken || status.value?.can_repair),
  )

  // The ref and the cache change together, so a page opened later that day starts from the same
  // status.
  function take(fresh: CheckinStatus) {
    status.value = fresh
    deviceStorage.setJson(CACHE_KEY, { date: localDate(), status: fresh })
  }

  async function loadCheckinStatus() {
    const fresh = await fetchCheckinStatus()
    // Without an answer the status already shown stays.
    if (fresh) take(fresh)
  }

  useNewDay(() => {
    // On a new date the cached entry no longer matches, so the status becomes undefined and the
    // button stays off until the service answers.
    status.value = todaysStatus()
    void loadCheckinStatus()
  })

  // Does nothing before a first status is known, as there is nothing to mark.
  function markBroken(more?: Partial<CheckinStatus>) {
    if (status.value) take({ ...status.value, streak_broken: true, can_repair: true, ...more })
  }

  async function tellSuccess(text: string) {
    showToast(text, 'success')
    await loadCheckinStatus()
  }

  async function checkIn() {
    const reply = await post('checkin')
    // A reward alone counts as success, but an error outweighs both signs.
    if (!reply.error && (reply.success || reply.reward)) {
      return tellSuccess(`签到成功 +${numberOf(reply.reward, 0)} 积分`)
    }
    const message = textOf(reply.error) || '签到失败'
    // The break may be told by a flag or only in words: "已中断" matches with no flag set.
    const isBroken = reply.streak_broken || reply.can_repair || /补签|中断/.test(message)
    const repair_cost = numberOf(reply.repair_cost, status.value?.repair_cost ?? REPAIR_COST)
    if (isBroken) markBroken({ checked_in_today: false, repair_cost })
    await loadCheckinStatus()
    // The load may have replaced the mark with a status that knows of no break. It is set again
    // then, unless the load shows that today's check-in is done.
    if (isBroken && !isCheckedIn.value && !isRepairable.value) markBroken()
    showToast(message, 'error')
  }

  async function repairCheckin() {
    const reply = await post('checkin-repair')
    const streak = numberOf(reply.streak, 0)
    if (!reply.error && (reply.success || reply.ok)) {
      return tellSuccess(streak ? `补签成功 · 连续 ${streak} 天` : '补签成功')
    }
    await loadCheckinStatus()
    showToast(textOf(reply.error) || '补签失败，可能是积分不足', 'error')
  }

  // An undefined status isn't "not checked in": until one is known, a tap does nothing.
  const canTap = computed(() => !isBusy.value && status.value !== undefined && !isCheckedIn.value)

  async function tap() {
    if (!canTap.value) return
    isBusy.value = true
    // Failures of either step end here, so the code that clears the busy flag is still reached.
    await (isRepairable.value ? repairCheckin() : checkIn()).catch(() => {
      showToast('网络错误，请稍后再试', 'error')
      void loadCheckinStatus()
    })
    // Also after a failure: the answer may have got lost, or another device was faster
    void reloadCredits()
    isBusy.value = false
  }

  const label = computed(() => {
    if (isCheckedIn.value) return '今日已签到'
    if (isRepairable.value) return isBusy.value ? '补签中…' : '补签'
    return isBusy.value ? '签到中…' : '签到'
  })
  const todayLine = computed(() => {
    if (!status.value) return `今日 ${figureText(0, '+0')}`
    return `今日 +${isCheckedIn.value ? status.value.today_reward : 0}`
  })
  const streakLine = computed(() => {
    if (!status.value) return emptyText('签到状态读取中')
    const next = isRepairable.value ? '已中断，可补签' : isCheckedIn.value ? '明日可继续' : '今日可签'
    return `连续签到 ${status.value.streak} 天 · ${next}`
  })

  return { isCheckedIn, isRepairable, canTap, label, todayLine, streakLine, loadCheckinStatus, tap }
}
