/*
 * Serves the feedback form: sending a report, listing one's own reports, and counting and clearing
 * unseen answers. Every route requires a login and works on the account found there, so no request
 * names an account. A report passes the schema, then the length and picture checks, and only then
 * goes to the inbox through `once`. Answers are written elsewhere and show up here as a `reply`
 * that is no longer null.
 */
import { Hono } from 'hono'
import * as v from 'valibot'
import {
  type FeedbackItem,
  feedbackTooShort,
  feedbackTypes,
  SHORTEST_FEEDBACK,
} from '../../../contract/account/feedback.ts'
import { loggedIn } from '../../guards/authentication.ts'
import { checkedBody } from '../../guards/checkedBody.ts'
import { pictureKind } from '../../guards/pictures.ts'
import { refusalBody } from '../../guards/refusal.ts'
import { trimmedUpTo } from '../../guards/schemas.ts'
import { paidWork } from '../../money/paidWork.ts'
import type { Service } from '../../service.ts'
import { feedback as records } from '../../store/accounts/feedback.ts'
import { localTime } from '../../store/localTime.ts'
import { noPicture } from '../image/uploadedPicture.ts'

const Submission = v.object({
  // More than the form allows, since a report puts lines of its own around the user's words
  content: trimmedUpTo(4000),
  type: v.picklist(feedbackTypes),
  contact: v.optional(trimmedUpTo(120), ''),
  image: v.optional(v.string(), ''),
})

/** The feedback form shows `message`. */
const refused = (message: string) => ({ ...refusalBody(message), message })

/**
 * Gives undefined both for text that isn't a base64 image URL and for bytes of no known picture
 * kind. The stored type comes from the bytes, not from the type the URL claims.
 */
function pictureIn(dataUrl: string) {
  const head = /^data:image\/[\w.+-]{1,40};base64,/.exec(dataUrl)?.[0]
  if (!head) return undefined
  // Decoding skips invalid characters instead of throwing, so the check of the bytes is what
  // catches broken data.
  const bytes = Buffer.from(dataUrl.slice(head.length), 'base64')
  const kind = pictureKind(bytes)
  return kind && { type: kind.type, bytes }
}

export function feedback(service: Service) {
  const inbox = service.store.use(records)
  const { once } = paidWork(service)
  const routes = new Hono<{ Variables: { account: number } }>()
  routes.use(loggedIn)

  routes.post('/', async (c) => {
    // The picture travels inside the JSON as base64, a third larger than its bytes, hence the
    // larger limit.
    const { image, ...words } = await checkedBody(c, Submission, { large: true })
    if (words.content.length < SHORTEST_FEEDBACK) return c.json(refused(feedbackTooShort), 400)
    const screenshot = pictureIn(image)
    // An empty string means no picture was attached; anything else has to be a readable one.
    if (image && !screenshot) return c.json(refused(noPicture.error), 400)
    return once(c, () => {
      inbox.add(c.get('account'), { ...words, screenshot }, service.now())
      return { success: true }
    })
  })

  routes.get('/my', (c) => {
    // A null reply marks the report as pending. The client gets '' instead of null and the id as a
    // string.
    const items = inbox.of(c.get('account')).map(
      ({ id, type, content, reply, created_at }): FeedbackItem => ({
        id: String(id),
        type,
        status: reply === null ? 'pending' : 'replied',
        time: localTime(created_at).slice(0, 16),
        content,
        reply: reply ?? '',
      }),
    )
    return c.json({ items })
  })

  routes.get('/unread', (c) => c.json({ unread: inbox.countUnseen(c.get('account')) }))

  routes.post('/read', (c) => {
    inbox.markSeen(c.get('account'))
    return c.json({ success: true })
  })
  return routes
}
