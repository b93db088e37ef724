/*
 * Sends login codes by phone or email. Both routes check the address and then share send(), which
 * asks the overall limit first and the code store second. Either one can refuse, and the caller
 * gets the same 429 answer for both.
 */
import { type Context, Hono } from 'hono'
import * as v from 'valibot'
import { rateLimit } from '../../guards/limits.ts'
import { sendText } from '../../outside/outbox.ts'
import type { Service } from '../../service.ts'
import { codes as sentCodes } from '../../store/accounts/codes.ts'
import { Email, Phone, readEntries } from './entries.ts'

const ByPhone = v.object({ phone: Phone })
const ByEmail = v.object({ email: Email })

export function codes(service: Service) {
  const known = service.store.use(sentCodes)
  // The store limits codes per number; this stops someone who tries many numbers
  const allTargets = rateLimit(service, service.settings.codesPerHour, 3600_000)

  function send(c: Context, target: string) {
    // The order matters: once the overall limit is reached, the store is not asked to make a code
    // that would not be sent.
    const code = !allTargets.isReached() && known.make(target, service.now())
    if (!code) return c.json({ success: false, error: '验证码发送太频繁，请稍后再试' }, 429)
    // Counted only after a code was made, so requests refused by the store don't use up the limit
    // shared by all targets.
    allTargets.count()
    sendText(service, target, `验证码 ${code}，5 分钟内有效，请勿告诉他人`)
    return c.json({ success: true })
  }

  return new Hono()
    .post('/send-code', async (c) => send(c, (await readEntries(c, ByPhone)).phone))
    .post('/send-email-code', async (c) => send(c, (await readEntries(c, ByEmail)).email))
}
