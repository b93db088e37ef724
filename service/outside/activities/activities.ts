/*
 * Joins the routers of the single kinds of activity into one, and answers the general reads
 * itself: the list, one activity and a user's own draw records. All routers are mounted at the
 * root and share one path space, so their order decides which handler sees a request first. The
 * general reads show an activity through `cardOf`, which works out its time status at each
 * request.
 */
import { Hono } from 'hono'
import { loggedIn } from '../../guards/authentication.ts'
import type { Service } from '../../service.ts'
import { type Activity, activities } from '../../store/activities/activities.ts'
import { activityDraws } from '../../store/activities/activityDraws.ts'
import { localTime } from '../../store/localTime.ts'
import { type ActivityEnv, activityBooks, timeStatusOf } from './books.ts'
import { cardSignin } from './cardSignin.ts'
import { checkinActivities } from './checkin.ts'
import { claw } from './claw.ts'
import { draws } from './draws.ts'
import { holidays } from './holiday.ts'
import { mall } from './mall.ts'
import { tasks } from './tasks.ts'

/**
 * Cuts the seconds off: "2026-01-07 12:00:00" becomes "2026-01-07T12:00". An activity without a
 * start or end gets an empty string.
 */
const minuteOf = (moment?: number) => (moment ? localTime(moment).slice(0, 16).replace(' ', 'T') : '')

/** The cloud service's /api/activities, with its data in the local store. */
export function activityRoutes(service: Service) {
  const catalogue = service.store.use(activities)
  const books = activityBooks(service)

  // `status` is the stored one, while `time_status` follows from the clock. For all types but the
  // claw `cost` is undefined, and JSON leaves it out.
  const cardOf = (activity: Activity) => ({
    id: activity.id,
    type: activity.type,
    status: activity.status,
    time_status: timeStatusOf(activity, service.now()),
    title: activity.title,
    description: activity.description,
    cover: activity.cover,
    startTime: minuteOf(activity.starts_at),
    endTime: minuteOf(activity.ends_at),
    participant_count: catalogue.participants(activity.id),
    cost: activity.type === 'claw' ? activity.config.cost : undefined,
  })

  // The fixed paths come first: "/:id" would take their names for ids
  return new Hono<ActivityEnv>()
    .get('/cover/:name{[\\w-]+\\.\\w+}', (c) =>
      c.redirect(`/stock/activity-plaza/covers/${c.req.param('name')}`),
    )
    .route('/', mall(service))
    .route('/', cardSignin(service))
    .route('/', tasks(service))
    .route('/', checkinActivities(service))
    .route('/', holidays(service))
    .route('/', draws(service))
    .route('/', claw(service))
    .get('/', loggedIn, (c) => {
      // Without the filter, or with any other value, ended activities are listed too; one with a
      // further status appears in neither list.
      const listed = c.req.query('filter') === 'published' ? ['published'] : ['published', 'ended']
      const items = catalogue.all().filter(({ status }) => listed.includes(status))
      return c.json({ success: true, items: items.map(cardOf) })
    })
    .get('/:id', loggedIn, (c) => {
      const activity = books.find(c.req.param('id'))
      // Narrows the type, as only tasks have these two fields; for others they are undefined and
      // drop out of the JSON.
      const task = activity.type === 'task' ? activity : undefined
      const item = { ...cardOf(activity), need_review: task?.need_review, task_config: task?.task_config }
      return c.json({ success: true, item })
    })
    .get('/:id/my-records', loggedIn, (c) => {
      // The id is looked up first, and the records are read by the id found and the account of the
      // login, so a user gets only their own.
      const { id } = books.find(c.req.param('id'))
      return c.json({
        success: true,
        records: service.store.use(activityDraws).records(c.get('account'), id),
      })
    })
}
