/*
 * Records a logged-in user's answer to a consent question. The body is checked first and then
 * filed under the account of the login.
 */
import { Hono } from 'hono'
import * as v from 'valibot'
import { loggedIn } from '../../guards/authentication.ts'
import { checkedBody } from '../../guards/checkedBody.ts'
import { textUpTo } from '../../guards/schemas.ts'
import type { Service } from '../../service.ts'
import { consents } from '../../store/accounts/consents.ts'

const Text = textUpTo(200)
/**
 * The key must not be empty, while version and choice may be. A user_id in the body is just a
 * stored detail: the row's owner is taken from the session.
 */
const Consent = v.object({
  item_key: v.pipe(Text, v.nonEmpty()),
  item_version: Text,
  choice: Text,
  signed_at: v.pipe(v.number(), v.safeInteger()),
  user_id: v.optional(Text, ''),
  device_id: v.optional(Text, ''),
})

export function consent({ store }: Service) {
  return new Hono<{ Variables: { account: number } }>().post('/consent/log', loggedIn, async (c) => {
    store.use(consents).add(c.get('account'), await checkedBody(c, Consent))
    return c.json({ success: true })
  })
}
