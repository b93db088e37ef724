/*
 * Keeps the check-in of one activity: days, streak, today's flag and the greeting. The flag
 * decides what may change the state: while it is set, status replies are dropped and another
 * check-in does nothing. An accepted check-in sets it, and a new day clears it.
 */
import { reactive } from 'vue'
import { numberOf, textOf } from '../../../contract/fields.ts'
import { useNewDay } from '../../kit/useNewDay.ts'
import { showToast } from '../../shell/notices/notices.ts'
import { onceToday } from '../../shell/requests/openRequests.ts'
import { accepted, activityPath, post, readSuccess } from '../requests.ts'
import { useInFlight } from '../useInFlight.ts'

export function useActivityCheckin(id: string, loadBalance: () => Promise<void>) {
  const state = reactive({ days: 0, streak: 0, isDoneToday: false, greeting: '' })
  const { run, isBusy } = useInFlight()

  async function loadActivityCheckin() {
    const reply = await readSuccess(activityPath(id, '/checkin-status'), '获取签到状态失败:')
    // A check-in made while this request ran is newer than its reply
    if (!reply || state.isDoneToday) return
    state.days = numberOf(reply.days)
    state.streak = numberOf(reply.streak)
    state.isDoneToday = Boolean(reply.today_checked_in)
  }

  const activityCheckIn = () =>
    run(async () => {
      if (state.isDoneToday) return
      // The key holds the activity's id, so checking in to one activity doesn't count for another.
      const reply = await accepted(
        post(onceToday(`activity-checkin_${id}`), activityPath(id, '/checkin')),
        '签到失败',
      )
      if (!reply) return void Promise.all([loadActivityCheckin(), loadBalance()]) // It may have arrived
      state.isDoneToday = true
      // When the reply has no day count, today is added to the known one: 6 becomes 7.
      state.days = numberOf(reply.days, state.days + 1)
      state.streak = numberOf(reply.streak)
      state.greeting = textOf(reply.greeting)
      showToast('✅ 签到成功！', 'success')
      void loadBalance()
    })

  useNewDay(() => {
    // The flag must be cleared before the load, which would otherwise drop its own reply.
    state.isDoneToday = false
    void loadActivityCheckin()
  })

  return { state, isBusy, loadActivityCheckin, activityCheckIn }
}
