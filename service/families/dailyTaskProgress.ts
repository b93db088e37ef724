import { Hono } from 'hono'
import { byTask, type DailyTaskKey, dailyTaskTerms } from '../../contract/play/dailyTasks.ts'
import { loggedIn } from '../guards/authentication.ts'
import { doneToday } from '../outside/activities/dailyTasks.ts'
import type { Service } from '../service.ts'
import { usage } from '../store/accounts/usage.ts'
import { localDay } from '../store/localTime.ts'

/** How far today's tasks have come. Their rewards are claimed from the cloud service. */
export function dailyTaskProgress(service: Service) {
  const used = service.store.use(usage)

  /** Plays in a real cloud service are known here only by the client's reports. */
  function countOf(account: number, task: DailyTaskKey) {
    const reported = task === 'claw' ? used.today(account, 'claw_report', service.now()) : 0
    return Math.max(reported, doneToday(service, account, task))
  }

  return new Hono<{ Variables: { account: number } }>()
    .get('/daily-task-status', loggedIn, (c) => {
      const tasks = byTask((task) => ({ count: countOf(c.get('account'), task), ...dailyTaskTerms[task] }))
      return c.json({ success: true, date: localDay(service.now()), ...tasks })
    })
    .post('/record-daily-claw', loggedIn, (c) => {
      used.count(c.get('account'), 'claw_report', service.now())
      return c.json({ success: true })
    })
}
