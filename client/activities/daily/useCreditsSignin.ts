/*
 * Keeps the credits check-in as one state object that is replaced whole: the streak, whether today
 * is signed, whether the streak can be repaired, and the reward to show. A load fills it from the
 * status reply, a sign-in sets it from its own reply, and forgetSignin resets it for a new day.
 * Once today counts as signed, neither a late status reply nor a second sign-in changes it until
 * forgetSignin has cleared the flag.
 */
import { shallowRef } from 'vue'
import { type Fields, numberOf } from '../../../contract/fields.ts'
import { signinRewardFor } from '../../../contract/money/checkin.ts'
import { showToast } from '../../shell/notices/notices.ts'
import { onceToday } from '../../shell/requests/openRequests.ts'
import { askOnce } from '../../shell/requests/send.ts'
import { accepted } from '../requests.ts'
import { useInFlight } from '../useInFlight.ts'

/** Services differ in what they call the streak and today's flag. */
function creditsSigninOf(reply: Fields) {
  // With || a streak of 0 also gives way to days: streak 0 and days 4 count as 4.
  const streak = numberOf(reply.streak) || numberOf(reply.days)
  const signedToday = Boolean(reply.checked_in_today ?? reply.signed_today ?? reply.today_checked)
  // Before signing, the offer is for the next day of the streak: a streak of 4 shows the reward
  // for 5. After signing, today is already counted, so nothing is added.
  const todayReward = signedToday
    ? numberOf(reply.today_reward) || signinRewardFor(streak)
    : signinRewardFor(streak + 1)
  return { streak, signedToday, streakBroken: Boolean(reply.can_repair), todayReward }
}

/** The credits centre's daily check-in, as the today card offers it. */
export function useCreditsSignin(loadBalance: () => Promise<void>) {
  const state = shallowRef(creditsSigninOf({}))
  const { run, isBusy } = useInFlight()

  async function loadCreditsSignin() {
    try {
      const reply = await askOnce('GET', '/api/afdian/checkin-status')
      // Checked after the wait, since a sign-in may have finished while this request ran.
      if (!reply.error && !state.value.signedToday) state.value = creditsSigninOf(reply)
    } catch (failure) {
      console.warn('获取签到状态失败:', failure)
    }
  }

  /** It was yesterday's. */
  function forgetSignin() {
    state.value = creditsSigninOf({ streak: state.value.streak })
  }

  const creditsSignIn = () =>
    run(async () => {
      if (state.value.signedToday) return
      const reply = await accepted(
        askOnce(onceToday('checkin'), 'POST', '/api/afdian/checkin'),
        '签到失败',
        'ok',
      )
      if (!reply) return Promise.all([loadCreditsSignin(), loadBalance()])
      // An accepted reply without a streak counts as day 1.
      const streak = numberOf(reply.streak) || numberOf(reply.days) || 1
      const todayReward = numberOf(reply.reward) || signinRewardFor(streak)
      state.value = { streak, signedToday: true, streakBroken: false, todayReward }
      showToast(`✅ 签到成功！+${todayReward} 积分`, 'success')
      void loadBalance()
    })

  return { state, isBusy, loadCreditsSignin, forgetSignin, creditsSignIn }
}
