/*
 * Joins the routes about the logged-in user: balance, ledger, deductions, statistics, models and
 * the profile. The account always comes from the login and never from the request. Reading routes
 * ask the stores directly, while a deduction goes through paidWork. The guard stands on each route
 * here, because switch-account shares the same root and must answer without a login.
 */
import { Hono } from 'hono'
import * as v from 'valibot'
import type { CreditsBalance, DeductReply } from '../../../contract/money/moneyReplies.ts'
import { type AuthEnv, loggedIn } from '../../guards/authentication.ts'
import { checkedBody, checkedQuery, wholeNumber } from '../../guards/checkedBody.ts'
import { textUpTo } from '../../guards/schemas.ts'
import { paidWork } from '../../money/paidWork.ts'
import type { Service } from '../../service.ts'
import { appSettings } from '../../store/accounts/appSettings.ts'
import { credits } from '../../store/money/credits.ts'
import { dayStart } from '../../time.ts'
import { profile } from './profile.ts'
import { usageStats } from './stats.ts'

const LedgerPage = v.object({ page: wholeNumber(1, 1, 1_000_000), limit: wholeNumber(100, 1, 500) })
/**
 * The amount has to be a real number of at least 0.1, so a text, a negative amount or 0 is refused
 * before any credits are touched.
 */
const Deduction = v.object({
  amount: v.pipe(v.number(), v.finite(), v.minValue(0.1)),
  note: textUpTo(100),
})

/** /api/user/: the user of this phone. */
export function user(service: Service) {
  const { store, now } = service
  const money = store.use(credits)
  const records = store.use(appSettings)

  // In this router the account may be undefined, while in `own` the guard has already made sure of
  // it.
  const anyone = new Hono<AuthEnv>()
  // The service's own login decides whose data this is; the posted name is ignored
  anyone.post('/switch-account', (c) => c.json({ success: true, logged_in: c.get('account') !== undefined }))

  const own = new Hono<{ Variables: { account: number } }>()
  own.get('/key-status', loggedIn, (c) =>
    c.json({ success: true, configured: records.activeModel(c.get('account')) !== undefined }),
  )

  own.get('/credits', loggedIn, (c) => {
    // Midnight is worked out per request, so that the sums for today start afresh each day.
    const midnight = dayStart(now())
    const account = c.get('account')
    const balance: CreditsBalance = {
      success: true,
      credits: money.balance(account),
      ...money.sums(account, midnight),
    }
    return c.json(balance)
  })

  own.get('/credits/ledger', loggedIn, (c) => {
    const { page, limit } = checkedQuery(c, LedgerPage)
    // Pages count from 1: page 3 with a limit of 100 skips the first 200 entries.
    const log = money.ledger(c.get('account'), limit, (page - 1) * limit)
    return c.json({ success: true, log })
  })

  // The desk pet lives on the device, so the client names the price
  own.post('/credits/deduct', loggedIn, async (c) => {
    const { amount, note } = await checkedBody(c, Deduction)
    // The reply is a function so that the balance is read after the deduction: 50 less 20.5
    // answers 29.5.
    return paidWork(service).purchase(
      c,
      { price: amount, category: 'pet', note },
      (): DeductReply => ({ ok: true, credits: money.balance(c.get('account')) }),
    )
  })

  own.get('/stats', loggedIn, (c) => c.json(usageStats(service, c.get('account'))))

  own.get('/models', loggedIn, (c) => {
    const { models = [], active_model_id = '' } = records.read(c.get('account'))
    // Fields are picked by name instead of removing the secret ones, so a field added to a model
    // later stays private until it is listed here.
    const shown = models.map(({ id, name, provider, model_id }) => ({ id, name, provider, model_id }))
    return c.json({ models: shown, active_id: active_model_id })
  })

  return new Hono().route('/', anyone).route('/', own).route('/', profile(service))
}
