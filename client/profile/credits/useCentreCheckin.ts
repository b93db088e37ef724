/*
 * Runs the check-in and the repair of a broken streak for the credits centre, and tells how each
 * day of the streak is to be drawn. Both requests go through one shared action, so neither can
 * start while the other runs, and they share its message line. The results land in the centre's
 * own `checkinStatus`, either read again from the service or patched from the reply.
 */
import { numberOf } from '../../../contract/fields.ts'
import { type CheckinStatus, checkinStatusOf } from '../../../contract/money/checkin.ts'
import { onceToday } from '../../shell/requests/openRequests.ts'
import { creditsRequest } from '../creditsRequest.ts'
import { refusalLine, useAction } from './useAction.ts'
import type { CreditsCentre } from './useCreditsCentre.ts'

/**
 * With a streak of 3 and no check-in yet today, days 1 to 3 are `done`, day 4 is `today` and day 5
 * is `plain`.
 */
export function dayState(day: number, status: CheckinStatus | undefined) {
  if (!status) return 'plain'
  if (status.streak >= day) return 'done'
  return !status.checked_in_today && status.streak + 1 === day ? 'today' : 'plain'
}

export function useCentreCheckin({ checkinStatus, loadCheckinStatus, showNewBalance }: CreditsCentre) {
  const action = useAction(() => Promise.all([loadCheckinStatus(), showNewBalance()]))

  // Merges into the status already held, so the fields not named keep their values.
  function change(fields: Partial<CheckinStatus>) {
    checkinStatus.value = checkinStatusOf({ ...checkinStatus.value, ...fields })
  }

  const checkIn = () =>
    action.run(async () => {
      const reply = await creditsRequest(onceToday('checkin'), 'POST', '/api/afdian/checkin')
      if (reply.ok) {
        action.tell(`✅ 签到成功！+${numberOf(reply.reward, 0)} 积分 (第${numberOf(reply.streak, 0)}天)`)
        // Neither reload is awaited, so the action is free again without waiting for them.
        void loadCheckinStatus()
        void showNewBalance()
      } else if (reply.streak_broken) {
        change({ streak_broken: true })
        action.tell('⚠️ 签到已中断，请先补签')
      } else action.fail(refusalLine(reply, '签到失败'))
    })

  const repair = () =>
    action.run(async () => {
      const reply = await creditsRequest(onceToday('checkin-repair'), 'POST', '/api/afdian/checkin-repair')
      if (!reply.ok) return action.fail(refusalLine(reply, '补签失败'))
      const streak = numberOf(reply.streak, 0)
      action.tell(`✅ 补签成功！连续天数已保留 (第${streak}天)`)
      // The status is patched from the reply rather than fetched again.
      change({ streak_broken: false, streak })
      // A repair that brings a reward was today's check-in as well
      if (reply.reward) change({ checked_in_today: true, today_reward: numberOf(reply.reward, 0) })
      void showNewBalance()
    })

  return { action, checkIn, repair }
}
