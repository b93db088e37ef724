/*
 * Gathers the credit routes of the neighbouring modules into one router and adds two of its own, a
 * log of balance changes and the redeeming of codes. A redemption runs in a fixed order: the body
 * is checked, the code is looked up under the guess limit, and only then is it spent and the
 * account credited within one `pay.once`.
 */
import { Hono } from 'hono'
import * as v from 'valibot'
import { loggedIn } from '../../guards/authentication.ts'
import { checkedBody } from '../../guards/checkedBody.ts'
import { guessLimit } from '../../guards/limits.ts'
import { refusalBody } from '../../guards/refusal.ts'
import { paidWork } from '../../money/paidWork.ts'
import type { Service } from '../../service.ts'
import { credits as balances } from '../../store/money/credits.ts'
import { redeemCodes } from '../../store/money/redeemCodes.ts'
import { checkin } from './checkin.ts'
import { invites } from './invites.ts'
import { newcomer } from './newcomer.ts'
import { topUp } from './topUp.ts'

const OLDER_LOG_LINES = 50
const Redemption = v.object({
  code: v.pipe(v.string(), v.trim(), v.toUpperCase(), v.nonEmpty(), v.maxLength(64)),
})

/** The routes for getting credits, under /api/afdian/ and /api/pay/. */
export function credits(service: Service) {
  const { store, now } = service
  const codes = store.use(redeemCodes)
  const guesses = guessLimit(service)
  const pay = paidWork(service)
  const routes = new Hono<{ Variables: { account: number } }>()

  for (const family of [checkin, invites, newcomer]) routes.route('/afdian', family(service))
  routes.route('/', topUp(service))

  routes.get('/afdian/credits-log', loggedIn, (c) => {
    // The sign decides the type before the category does: a "checkin" line of -5 is sent as
    // "spend", one of +5 stays "checkin".
    const lines = store.use(balances).ledger(c.get('account'), OLDER_LOG_LINES)
    // Clients count every "checkin" line as income, which a repair is not
    const log = lines.map(({ category, desc, amount, ts }) => ({
      type: amount > 0 ? category : 'spend',
      description: desc,
      amount,
      ts,
    }))
    return c.json({ log })
  })

  routes.post('/afdian/redeem', loggedIn, async (c) => {
    const account = c.get('account')
    const { code } = await checkedBody(c, Redemption, { error: '兑换码无效' })
    // Guesses are keyed by account, so trying many different codes draws on the same limit.
    if (!(await guesses.attempt(String(account), () => codes.exists(code)))) {
      return c.json(refusalBody('兑换码无效'))
    }
    return pay.once(c, () => {
      // A code that exists may have been spent already, so the result of `spend` decides:
      // undefined gives no credits.
      const added = codes.spend(code, now())
      if (added === undefined) return refusalBody('兑换码已被使用')
      pay.give(account, added, { category: 'topup', note: '兑换码' })
      return { ok: true, added }
    })
  })
  return routes
}
