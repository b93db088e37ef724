/*
 * Lets a logged-in user report content and appeal against a ban. Reports go straight to the safety
 * records, while appeals are handed to chatBans, which decides whether the running ban may be
 * lifted.
 */
import { Hono } from 'hono'
import * as v from 'valibot'
import { LONGEST_MESSAGE } from '../../../contract/chat/chat.ts'
import { loggedIn } from '../../guards/authentication.ts'
import { checkedBody } from '../../guards/checkedBody.ts'
import { textUpTo } from '../../guards/schemas.ts'
import type { Service } from '../../service.ts'
import { safetyRecords } from '../../store/chats/safety.ts'
import { chatBans } from './chatBans.ts'

/**
 * Trimming comes before the check for emptiness, so a report of nothing but spaces is rejected.
 * The reason may be left out and is then stored as an empty text.
 */
const Report = v.object({
  content: v.pipe(v.string(), v.trim(), v.nonEmpty(), v.maxLength(LONGEST_MESSAGE)),
  reason: v.optional(textUpTo(200), ''),
})

export function safety(service: Service) {
  const records = service.store.use(safetyRecords)
  const bans = chatBans(service)
  const routes = new Hono<{ Variables: { account: number } }>()

  routes.post('/report', loggedIn, async (c) => {
    const { content, reason } = await checkedBody(c, Report)
    records.report(c.get('account'), content, reason, service.now())
    return c.json({ ok: true })
  })
  routes.post('/appeal', loggedIn, (c) => {
    // Returns quietly when no ban is running, so that case is answered with ok as well. A used-up
    // number of appeals throws a Refusal, and the line below is not reached.
    bans.appeal(c.get('account'))
    return c.json({ ok: true })
  })
  return routes
}
