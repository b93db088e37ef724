import { type Fields, fieldsOf, oneOf, recordOf } from '../../../contract/fields.ts'

/** The fields by which a reply of the service says how it went. Each endpoint uses one of the four flags, or none. */
interface ReplyEnvelope {
  success?: unknown
  ok?: unknown
  status?: unknown
  code?: unknown
  error?: unknown
  message?: unknown
}

export type Judged = { done: true } | { done: false; text: string }

const wordsOf = (value: unknown) => (typeof value === 'string' && value.trim() ? value : undefined)

/**
 * Decides whether the service did what was asked. Replies signal success in several forms: `success` or `ok` true,
 * `status` "ok", `code` 200 or 0, or just the requested record.
 */
export function judgeReply(reply: unknown, fallback: string): Judged {
  if (typeof reply !== 'object' || reply === null) return { done: false, text: fallback }
  const { success, ok, status, code, error, message }: ReplyEnvelope = reply
  const flag = success ?? ok
  const isDone =
    flag !== undefined
      ? flag === true
      : typeof status === 'string'
        ? status === 'ok'
        : typeof code === 'number'
          ? code === 200 || code === 0
          : !error
  return isDone ? { done: true } : { done: false, text: wordsOf(error) ?? wordsOf(message) ?? fallback }
}

/** Words for a request that got no answer, or for an error that already carries words for the user. */
export function failureText(failure: unknown, fallback: string): string {
  const { name, message } = failure instanceof Error ? failure : { name: '', message: wordsOf(failure) ?? '' }
  if (name === 'AbortError' || name === 'TimeoutError') return '请求超时，请检查网络'
  // The platform's own messages are English and of no use to the user
  return /\p{Script=Han}/u.test(message) ? message : fallback
}

/** The service answered, and said no. The message is its own text, or empty. */
export class Refusal extends Error {
  readonly reply: Fields
  /** The HTTP status, where it is known. */
  readonly status: number | undefined

  constructor(reply: unknown, status?: number) {
    const fields = recordOf(reply)
    super(wordsOf(fields.error) ?? wordsOf(fields.message) ?? '')
    this.reply = fields
    this.status = status
  }
}

/** `judgeReply` for a reply that may be any record: a `status` such as "pending" is then data, not a refusal. */
export function isRefusal(reply: unknown): boolean {
  const fields = fieldsOf(reply)
  if (!fields) return false
  const status = oneOf(fields.status, ['ok', 'error', 'fail'])
  return !judgeReply({ ...fields, status }, '').done
}

/** The service's own words for a refusal, else the fallback. */
export const refusalText = (failure: unknown, fallback: string) =>
  (failure instanceof Refusal && failure.message) || fallback

/** What to tell when publishing got no answer: others may see the thing already. Undefined after a refusal. */
export const perhapsPublicText = (failure: unknown) =>
  failure instanceof Refusal ? undefined : '没有收到回复，可能已经公开了。再点一次就清楚，不会重复发布'
