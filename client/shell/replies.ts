export type Judged = { done: true } | { done: false; text: string }

const wordsOf = (value: unknown) => (typeof value === 'string' && value.trim() ? value : undefined)

/**
 * Says once whether the service did what it was asked for. Its answers say so in one of several forms: `success` or `ok`
 * true, `status` "ok", `code` 200 or 0, or just the record that was asked for.
 */
export function judgeReply(reply: unknown, fallback: string): Judged {
  if (typeof reply !== 'object' || reply === null) return { done: false, text: fallback }
  const { success, ok, status, code, error, message } = reply as Record<string, unknown>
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
