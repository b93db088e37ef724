/*
 * Serves a daily sign-in and the three chat card rewards that its streak opens. Sign-ins and
 * claimed rewards are both rows in `activityClaims`, told apart by subject, and the streak is
 * worked out from the sign-in rows on each request. Both POST routes do their checks and writes
 * within `pay.once`, so a claim reads the streak as it stands at that moment.
 */
import { Hono } from 'hono'
import * as v from 'valibot'
import { loggedIn } from '../../guards/authentication.ts'
import { checkedBody } from '../../guards/checkedBody.ts'
import { Refusal } from '../../guards/refusal.ts'
import { cardBag } from '../../money/cardBag.ts'
import { paidWork } from '../../money/paidWork.ts'
import type { Service } from '../../service.ts'
import { activityClaims } from '../../store/activities/activityClaims.ts'
import { type ActivityEnv, activityBooks } from './books.ts'

const SIGN_IN = 'card-signin'

/** Each is claimed once by an account. */
const rewardTiers = [
  { id: 1, days_required: 3, usage_days: 1, duration_days: 7 },
  { id: 2, days_required: 7, usage_days: 3, duration_days: 15 },
  { id: 3, days_required: 30, usage_days: 7, duration_days: 30 },
]

const Claim = v.object({ reward_id: v.number() })
const subjectOf = (tier: number) => `card-signin-reward:${tier}`

/** The sign-in whose streak unlocks chat cards. It is counted apart from the check-in that pays credits. */
export function cardSignin(service: Service) {
  const { today } = activityBooks(service)
  const claims = service.store.use(activityClaims)
  const pay = paidWork(service)
  const streakOf = (account: number) => claims.streak(account, SIGN_IN, today())
  // `take` files a claim under a day, so looking at today alone would open the tier again
  // tomorrow. Any day on record counts as claimed.
  const isClaimed = (account: number, tier: number) => claims.days(account, subjectOf(tier)).length > 0

  return new Hono<ActivityEnv>()
    .get('/signin/status', loggedIn, (c) => {
      const signed_today = claims.countOn(c.get('account'), SIGN_IN, today()) > 0
      return c.json({ success: true, streak: streakOf(c.get('account')), signed_today })
    })
    .post('/signin', loggedIn, (c) =>
      pay.once(c, () => {
        // `take` is both the check and the record: a falsy result means today's sign-in exists
        // already.
        if (!claims.take(c.get('account'), SIGN_IN, today())) throw new Refusal(409, '今天已经签到过了')
        return { success: true, streak: streakOf(c.get('account')) }
      }),
    )
    .get('/checkin-reward/status', loggedIn, (c) => {
      const rewards = rewardTiers.map((tier) => ({ ...tier, claimed: isClaimed(c.get('account'), tier.id) }))
      return c.json({ success: true, rewards, streak: streakOf(c.get('account')) })
    })
    .post('/checkin-reward/claim', loggedIn, async (c) => {
      const { reward_id } = await checkedBody(c, Claim)
      const account = c.get('account')
      // The schema lets any number through, so an id such as 4 gets as far as this lookup and ends
      // in a 404.
      const tier = rewardTiers.find(({ id }) => id === reward_id)
      if (!tier) throw new Refusal(404, '没有这个奖励')
      const { id, days_required, usage_days, duration_days } = tier
      return pay.once(c, () => {
        if (isClaimed(account, id)) throw new Refusal(409, '这个奖励已经领取过了')
        // The streak must still stand when claiming. Tier 2 is refused at 6 days; at 7 it grants a
        // card with `days` 3 and `shelfDays` 15.
        if (streakOf(account) < days_required) throw new Refusal(409, '连续签到天数还不够')
        claims.take(account, subjectOf(id), today())
        cardBag(service).grant(account, {
          days: usage_days,
          shelfDays: duration_days,
          source: 'claim',
          occasion: subjectOf(id),
        })
        return { success: true, usage_days, duration_days }
      })
    })
}
