/*
 * Lets a new account claim a gift of credits on several different days. The status route and the
 * claim share `statusOf`, so what a client is shown and what a claim enforces can't drift apart.
 */
import { Hono } from 'hono'
import { newcomerGift } from '../../../contract/money/credits.ts'
import { loggedIn } from '../../guards/authentication.ts'
import { refusalBody } from '../../guards/refusal.ts'
import { paidWork } from '../../money/paidWork.ts'
import type { Service } from '../../service.ts'
import { profiles } from '../../store/accounts/profiles.ts'
import { localDay } from '../../store/localTime.ts'
import { checkins } from '../../store/money/checkins.ts'
import { NEWCOMER_NOTE } from '../../store/money/gifts.ts'
import { DAY_MS } from '../../time.ts'

export function newcomer(service: Service) {
  const { store, now } = service
  const days = store.use(checkins)
  const pay = paidWork(service)

  function statusOf(account: number) {
    const claimed = days.giftDays(account)
    // A first claim keeps the account eligible, so whoever starts in time can collect the other
    // gifts after the window has closed. Without a claim, the account must be younger than
    // `newcomerGift.days` times 24 hours.
    const eligible =
      claimed.length > 0 || now() - store.use(profiles).read(account).created_at < newcomerGift.days * DAY_MS
    return {
      eligible,
      total_claimed: claimed.length,
      max_claims: newcomerGift.claims,
      can_claim_today: eligible && claimed.length < newcomerGift.claims && !claimed.includes(localDay(now())),
    }
  }

  function claim(account: number) {
    const status = statusOf(account)
    if (!status.eligible) return refusalBody('该活动仅限新用户参与')
    if (status.total_claimed >= status.max_claims) return refusalBody('新人福利已全部领完')
    // This flag is also false for the two cases above, so it is tested last, when a claim made
    // today is the one cause left.
    if (!status.can_claim_today) return refusalBody('今天已经领过了，明天再来')
    days.addGiftDay(account, localDay(now()))
    pay.give(account, newcomerGift.credits, { category: 'other', note: NEWCOMER_NOTE })
    return { success: true }
  }

  return new Hono<{ Variables: { account: number } }>()
    .get('/activity/newcomer-status', loggedIn, (c) => c.json(statusOf(c.get('account'))))
    .post('/activity/newcomer-claim', loggedIn, (c) => pay.once(c, () => claim(c.get('account'))))
}
