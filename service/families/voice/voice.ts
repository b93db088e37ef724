/*
 * Serves `/speak` and `/asr` to logged-in accounts. Both check the body first; then `/speak`
 * leaves the whole answer to the speaker, while `/asr` decodes the sound, makes sure that a
 * recognition engine is configured and returns its text.
 */
import { Hono } from 'hono'
import * as v from 'valibot'
import { NO_RECOGNITION } from '../../../contract/chat/speech.ts'
import { engines } from '../../engines/engines.ts'
import { loggedIn } from '../../guards/authentication.ts'
import { checkedBody } from '../../guards/checkedBody.ts'
import { refusalBody } from '../../guards/refusal.ts'
import type { Service } from '../../service.ts'
import { usage } from '../../store/accounts/usage.ts'
import { speaker } from './speaker.ts'
import { speechFields, uploadedSound } from './speechForms.ts'

const Speech = v.object(speechFields)
const Recording = v.object({ audio_base64: v.string() })

/** Speech that belongs to no chat, and recognition. Both are free. */
export function voice(service: Service) {
  const models = engines(service)
  const speech = speaker(service)
  // `account` may be typed as a number only because `loggedIn` stands before each handler; a route
  // without it could read undefined.
  const routes = new Hono<{ Variables: { account: number } }>()

  routes.post('/speak', loggedIn, async (c) => {
    const { text, ...named } = await checkedBody(c, Speech)
    return speech.respond(c.get('account'), text, named)
  })

  routes.post('/asr', loggedIn, async (c) => {
    const account = c.get('account')
    const body = await checkedBody(c, Recording, { large: true })
    const audio = uploadedSound(body.audio_base64)
    if (!models.isConfigured(account, 'recognition')) {
      const error = '还没有配置语音识别模型，请在服务的 .env 里设置 RECOGNITION_MODEL'
      // Goes out with status 200, the default of `c.json`, so a client has to look at the body.
      return c.json({ ...refusalBody(error), code: NO_RECOGNITION })
    }
    const text = await models.transcribe({ account, purpose: 'recognition', audio })
    // A recording in which nothing was recognized doesn't count as use.
    if (text) service.store.use(usage).count(account, 'voice', service.now())
    return c.json({ status: 'ok', text })
  })

  return routes
}
