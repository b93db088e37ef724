import { type AccountReply, askAccount } from './accountCalls.ts'

/**
 * For requests that set a password and spend a code. When an answer gets lost, the service may have done both and would
 * refuse the code from then on, so the next try first finds out whether the password already opens the account.
 */
export function sureReplies() {
  let unanswered = ''

  return async (phone: string, password: string, ask: () => Promise<AccountReply>) => {
    const entries = JSON.stringify([phone, password])
    if (unanswered === entries) {
      const reply = await askAccount('login', { username: phone, password, remember_me: true })
      if (reply.success) return reply
    }
    unanswered = entries
    const reply = await ask()
    unanswered = ''
    return reply
  }
}
