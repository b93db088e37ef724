/*
 * Loads an activity's holiday offer, claims its reward and tells whether today's claims are used
 * up. The reply is first brought into a fixed shape with defaults, and isDone is worked out from
 * that. A claim never edits the state itself: whatever its outcome, the balance and the offer are
 * read again, and the new reply shows what has been claimed. The same load runs on a new day.
 */
import { computed, shallowRef } from 'vue'
import {
  type Fields,
  fieldsOf,
  idOf,
  numberOf,
  optionalNumber,
  optionalText,
  recordOf,
  textOf,
} from '../../../contract/fields.ts'
import type { HolidayState } from '../../../contract/play/activities.ts'
import { useNewDay } from '../../kit/useNewDay.ts'
import { showToast } from '../../shell/notices/notices.ts'
import { activityPath, post, read, toastRefusal } from '../requests.ts'
import { useInFlight } from '../useInFlight.ts'
import type { Opening } from './useActivityDetail.ts'

function holidayOf(reply: Fields): HolidayState {
  const config = recordOf(reply.config)
  // Stays undefined when the reply has no claim, and isDone is then false.
  const claim = fieldsOf(reply.claim)
  // With || a 0 also takes the default: shelf_days becomes 30 and claim_limit 1. A limit of 0
  // would make isDone true before the first claim, as 0 >= 0.
  return {
    activity: { id: idOf(recordOf(reply.activity).id) },
    config: {
      bg_image: optionalText(config.bg_image),
      banner_image: optionalText(config.banner_image),
      greeting: optionalText(config.greeting),
      reward_type: optionalText(config.reward_type),
      reward_amount: optionalNumber(config.reward_amount),
      shelf_days: numberOf(config.shelf_days) || 30,
      claim_limit: numberOf(config.claim_limit) || 1,
    },
    claim: claim && {
      can_claim: Boolean(claim.can_claim),
      claimed_today: numberOf(claim.claimed_today),
      progress: textOf(claim.progress),
    },
  }
}

export function useHoliday(opening: Opening, loadBalance: () => Promise<void>) {
  const holiday = shallowRef<HolidayState>()
  const isDone = computed(
    () => !!holiday.value?.claim && holiday.value.claim.claimed_today >= holiday.value.config.claim_limit,
  )
  const { run, isBusy } = useInFlight()

  async function loadHoliday() {
    const reply = await read(activityPath(opening.id, '/holiday'), '获取节日活动失败:')
    // Checked after the wait, so a late reply neither fills a closed dialog nor shows a toast for
    // it.
    if (!reply || !opening.isCurrent()) return
    if (reply.success) holiday.value = holidayOf(reply)
    else toastRefusal(reply, '加载失败')
  }

  const claimHoliday = () =>
    run(async () => {
      if (!holiday.value) return
      // The id from the loaded offer goes first; the opening's id steps in when that one is empty.
      const address = activityPath(holiday.value.activity.id || opening.id, '/holiday/claim')
      // A failed request becomes undefined, which keeps the three outcomes below apart: no answer,
      // a refusal, and a reward.
      const reply = await post('makes', address, {}).catch(() => undefined)
      const unit = reply?.reward_type === 'chatcard' ? '天畅聊卡' : '积分'
      if (!reply) showToast('领取失败，请重试', 'error')
      else if (!reply.success) toastRefusal(reply, '领取失败')
      else showToast(`🎉 已领取 ${numberOf(reply.reward_amount)} ${unit}`, 'success')
      // Also after a failure: the answer may have got lost, or another device was faster
      void loadBalance()
      await loadHoliday()
    })

  useNewDay(loadHoliday)

  return { holiday, isDone, isBusy, loadHoliday, claimHoliday }
}
