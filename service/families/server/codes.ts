import { type Context, Hono } from 'hono'
import * as v from 'valibot'
import { sendText } from '../../outside/outbox.ts'
import type { Service } from '../../service.ts'
import { codes as sentCodes } from '../../store/codes.ts'
import { Email, Phone, readEntries } from './entries.ts'

export function codes(service: Service) {
  const known = service.store.use(sentCodes)

  function send(c: Context, target: string) {
    const code = known.make(target, service.now())
    if (!code) return c.json({ success: false, error: '验证码发送太频繁，请稍后再试' }, 429)
    sendText(service, target, `验证码 ${code}，5 分钟内有效，请勿告诉他人`)
    return c.json({ success: true })
  }

  return new Hono()
    .post('/send-code', async (c) => {
      const posted = await readEntries(c, v.object({ phone: Phone }))
      return posted.ok ? send(c, posted.entries.phone) : c.json(posted.refusal, 400)
    })
    .post('/send-email-code', async (c) => {
      const posted = await readEntries(c, v.object({ email: Email }))
      return posted.ok ? send(c, posted.entries.email) : c.json(posted.refusal, 400)
    })
}
