/*
 * Keeps the state of the cloud's sign-in and offers the actions of signing in and claiming a
 * reward for a streak. Both actions post first and then load the state anew instead of adjusting
 * it locally, so what is shown comes from the cloud's replies. A claim also announces the received
 * card through the shared `cards` and refreshes their status.
 */
import { shallowRef } from 'vue'
import { sentIdOf } from '../../../contract/chat/chatCards.ts'
import { listOf, numberOf, recordOf } from '../../../contract/fields.ts'
import type { SigninRewardTier } from '../../../contract/play/dailyTasks.ts'
import { showToast } from '../../shell/notices/notices.ts'
import { onceToday } from '../../shell/requests/openRequests.ts'
import type { ChatCards } from '../mall/useChatCards.ts'
import { accepted, cloud, post, read } from '../requests.ts'
import { useInFlight } from '../useInFlight.ts'

function tierOf(value: unknown): SigninRewardTier {
  const { id, days_required, usage_days, duration_days, claimed } = recordOf(value)
  return {
    id: sentIdOf(id),
    days_required: numberOf(days_required),
    usage_days: numberOf(usage_days),
    duration_days: numberOf(duration_days),
    claimed: Boolean(claimed),
  }
}

/** The cloud's sign-in, whose streak unlocks chat cards. */
export function useCardSignin(cards: ChatCards, loadBalance: () => Promise<void>) {
  // A shallow ref notices the replacement of the whole object, not changes within it, so
  // `loadCardSignin` assigns a new one.
  const state = shallowRef({ streak: 0, signedToday: false, tiers: [] as SigninRewardTier[] })
  const signing = useInFlight()
  const claiming = useInFlight()

  async function loadCardSignin() {
    const [rewards, signin] = await Promise.all([
      read(cloud('/api/activities/checkin-reward/status'), '获取签到奖励失败:'),
      read(cloud('/api/activities/signin/status'), '获取签到状态失败:'),
    ])
    // Each reply may be missing without spoiling the other. The sign-in's streak comes first, and
    // the rewards' streak steps in if that is 0.
    state.value = {
      streak: numberOf(signin?.streak) || numberOf(rewards?.streak),
      signedToday: Boolean(signin?.signed_today),
      tiers: listOf(rewards?.rewards, tierOf),
    }
  }

  const cardSignIn = () =>
    signing.run(async () => {
      const reply = await accepted(
        post(onceToday('card-signin'), cloud('/api/activities/signin')),
        '签到失败',
      )
      // Without an accepted reply the state shown may be out of date, so it is loaded again, here
      // without waiting.
      if (!reply) return void loadCardSignin()
      showToast(`✅ 签到成功！连续 ${numberOf(reply.streak)} 天`, 'success')
      // Awaited, so the sign-in stays in flight until the new streak is there; the balance may
      // follow later.
      await loadCardSignin()
      void loadBalance()
    })

  const isReached = (tier: SigninRewardTier) => state.value.streak >= tier.days_required

  const claimSigninReward = (tier: SigninRewardTier) =>
    claiming.run(async () => {
      // Checked within the run, before anything is posted, so a claimed or unreached tier costs no
      // request.
      if (tier.claimed || !isReached(tier)) return
      const reply = await accepted(
        post('makes', cloud('/api/activities/checkin-reward/claim'), { reward_id: tier.id }),
        '领取失败',
      )
      if (!reply) return void loadCardSignin()
      // The reply's figures take precedence, and the tier's own fill in for a 0.
      const usage = numberOf(reply.usage_days) || tier.usage_days
      const shelfLife = numberOf(reply.duration_days) || tier.duration_days
      cards.received.value = {
        form: 'claim',
        name: '畅聊卡（签到领取）',
        hint: `免 ${usage} 天 · 保质 ${shelfLife} 天`,
      }
      await Promise.all([loadCardSignin(), cards.loadChatCardStatus()])
    })

  return { state, signing, claiming, isReached, loadCardSignin, cardSignIn, claimSigninReward }
}
