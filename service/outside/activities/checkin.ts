/*
 * Lets an account check in once a day to an activity of type `checkin` and pays that activity's
 * reward. The claim rows under the activity's subject are the only state: total, streak and
 * today's flag are all derived from them. The status route goes through `find` and so still
 * answers after the end, while checking in goes through `running`.
 */
import { Hono } from 'hono'
import { loggedIn } from '../../guards/authentication.ts'
import { Refusal } from '../../guards/refusal.ts'
import { paidWork } from '../../money/paidWork.ts'
import type { Service } from '../../service.ts'
import { activityClaims } from '../../store/activities/activityClaims.ts'
import { type ActivityEnv, activityBooks } from './books.ts'

const subjectOf = (activity: string) => `checkin:${activity}`

/** Activities in which one checks in once a day. */
export function checkinActivities(service: Service) {
  const books = activityBooks(service)
  const claims = service.store.use(activityClaims)
  const pay = paidWork(service)

  function statusOf(account: number, activity: string) {
    const days = claims.days(account, subjectOf(activity))
    return {
      success: true,
      days: days.length,
      streak: claims.streak(account, subjectOf(activity), books.today()),
      today_checked_in: days.includes(books.today()),
    }
  }

  return new Hono<ActivityEnv>()
    .get('/:id/checkin-status', loggedIn, (c) =>
      c.json(statusOf(c.get('account'), books.find(c.req.param('id'), 'checkin').id)),
    )
    .post('/:id/checkin', loggedIn, (c) =>
      pay.once(c, () => {
        const account = c.get('account')
        const { id, title, reward, greetings } = books.running(c.req.param('id'), 'checkin')
        // The claim comes before the payment, so a second check-in on the same day stops here
        // unpaid.
        if (!claims.take(account, subjectOf(id), books.today())) throw new Refusal(409, '今天已经签到过了')
        pay.give(account, reward, { category: 'checkin', note: title })
        books.join(account, id)
        // Read after `take`, so today is included and `days` is at least 1. With three greetings,
        // the first check-in gets index 0 and the fourth wraps round to 0 again.
        const status = statusOf(account, id)
        return { ...status, greeting: greetings[(status.days - 1) % greetings.length] }
      }),
    )
}
