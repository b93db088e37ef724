/*
 * Runs the `lottery` and `grid` activities: their settings, an account's counts, and the paid
 * draw. Both kinds share `play`, which charges the price, settles on an index and hands the prize
 * to `books.award`. The row that `award` writes is what the spin limit, the counts and the
 * guarantee read next time, so no separate counter is kept.
 */
import { type Context, Hono } from 'hono'
import type { SpinResult } from '../../../contract/play/activities.ts'
import { loggedIn } from '../../guards/authentication.ts'
import { Refusal } from '../../guards/refusal.ts'
import { paidWork } from '../../money/paidWork.ts'
import type { Service } from '../../service.ts'
import type { ActivityOf } from '../../store/activities/activities.ts'
import { activityDraws } from '../../store/activities/activityDraws.ts'
import { type ActivityEnv, activityBooks, drawIndex } from './books.ts'

type DrawActivity = ActivityOf<'lottery' | 'grid'>

/** The prize wheel and the prize grid: the price, the draw and the prize are one transaction. */
export function draws(service: Service) {
  const books = activityBooks(service)
  const past = service.store.use(activityDraws)
  const pay = paidWork(service)

  const countsOf = (account: number, { id }: DrawActivity) => ({
    success: true,
    my_spin_count: past.count(account, id),
    miss_streak: past.sinceGuarantee(account, id),
  })

  function configOf(account: number, { id, config, prizes }: DrawActivity) {
    // Both count fields carry the same number, the draws this account has on record for the
    // activity.
    const count = past.count(account, id)
    return { success: true, config, prizes, spin_count: count, my_spin_count: count }
  }

  /** The index of the guarantee prize when this draw is the guaranteed one, else -1. */
  function guaranteedIndex(account: number, activity: DrawActivity) {
    // Only a `lottery` has a guarantee; 0 turns it off. With `guarantee_spins` at 10, nine draws
    // since the last guaranteed one make this the tenth, as 9 + 1 >= 10.
    const every = activity.type === 'lottery' ? activity.config.guarantee_spins : 0
    const isDue = every > 0 && past.sinceGuarantee(account, activity.id) + 1 >= every
    // If no prize is marked `guarantee`, `findIndex` also gives -1, and a draw that was due falls
    // back to the ordinary odds.
    return isDue ? activity.prizes.findIndex((prize) => prize.guarantee) : -1
  }

  function play(c: Context, activity: DrawActivity, price: number) {
    const account: number = c.get('account')
    const { id, title, config, prizes } = activity
    // The limit is checked inside the purchase, against the draws recorded so far: with
    // `max_spins` 3, the fourth finds a count of 3 and is refused. 0 means no limit.
    return pay.purchase(c, { price, category: 'game', note: title }, (): SpinResult => {
      if (config.max_spins > 0 && past.count(account, id) >= config.max_spins)
        throw new Refusal(409, '抽奖次数已用完')
      const guaranteed = guaranteedIndex(account, activity)
      const isGuaranteed = guaranteed >= 0
      // The guarantee replaces the draw by odds. `award` is told which of the two it was, since
      // the record feeds `sinceGuarantee`.
      const index = isGuaranteed ? guaranteed : drawIndex(prizes, Math.random())
      const prize = prizes[index]
      if (prize) books.award(account, activity, prize, isGuaranteed)
      return { success: true, prize_index: index, prize, forced_guarantee: isGuaranteed }
    })
  }

  const routes = new Hono<ActivityEnv>()
  // Registers the same two read routes for each type. Passing `type` to `find` makes a grid's id
  // under a lottery path a 404.
  for (const type of ['lottery', 'grid'] as const) {
    routes.get(`/:id/${type}-config`, loggedIn, (c) =>
      c.json(configOf(c.get('account'), books.find(c.req.param('id'), type))),
    )
    routes.get(`/:id/${type}/my-count`, loggedIn, (c) =>
      c.json(countsOf(c.get('account'), books.find(c.req.param('id'), type))),
    )
  }
  return routes
    .post('/:id/lottery/spin', loggedIn, (c) => {
      const wheel = books.running(c.req.param('id'), 'lottery')
      // The two types name their price differently, `spin_cost` here and `cost` for the grid, so
      // the route passes it in.
      return play(c, wheel, wheel.config.spin_cost)
    })
    .post('/:id/grid/play', loggedIn, (c) => {
      const grid = books.running(c.req.param('id'), 'grid')
      return play(c, grid, grid.config.cost)
    })
}
