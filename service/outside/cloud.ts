import { Hono } from 'hono'
import type { Service } from '../service.ts'

/** Takes the place of the maker's cloud service while no other address is set. */
export function cloud(_service: Service) {
  return new Hono()
    .get('/api/activities/announce-latest', (c) => c.json({ announcement: null }))
    .post('/api/activities/chat-report', (c) => c.json({ success: true }))
}
