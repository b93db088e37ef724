import { Hono } from 'hono'
import type { Service } from '../service.ts'
import { activityRoutes } from './activities/activities.ts'
import { dailyTaskClaims } from './activities/dailyTasks.ts'
import { latestAnnouncement } from './announcement.ts'

/** Takes the place of the maker's cloud service while no other address is set. */
export function cloud(service: Service) {
  return new Hono()
    .get('/api/activities/announce-latest', async (c) =>
      c.json({ announcement: await latestAnnouncement(service) }),
    )
    .post('/api/activities/chat-report', (c) => c.json({ success: true }))
    .route('/api/activities', activityRoutes(service))
    .route('/api/credits/daily-task', dailyTaskClaims(service))
}
