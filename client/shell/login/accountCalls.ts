import { type RequestSpec, sendOnce } from '../requests/send.ts'

/** What the account family answers; which fields come depends on the call. */
export interface AccountReply {
  success: boolean
  error: string
  token: string
  username: string
  phone: string
  /** One-tap login: the account was made just now. */
  isNew: boolean
  /** One-tap login: the account has no password yet and needs one first. */
  needsPassword: boolean
  profile: { name: string; username: string } | undefined
}

const textOf = (value: unknown) => (typeof value === 'string' ? value.trim() : '')

function replyOf(answer: unknown): AccountReply {
  const reply = (answer ?? {}) as Record<string, unknown>
  const profile = reply.profile as Record<string, unknown> | null | undefined
  return {
    success: reply.success === true,
    error: textOf(reply.error),
    token: textOf(reply.access_token),
    username: textOf(reply.username),
    phone: textOf(reply.phone),
    isNew: reply.is_new === true,
    needsPassword: reply.need_password === true,
    profile: profile ? { name: textOf(profile.name), username: textOf(profile.username) } : undefined,
  }
}

/** A 401 here means a wrong password or code, not a login that ran out. */
const headers = { 'Content-Type': 'application/json', 'X-Rerev-Auth-Handled': '1' }

const ask = async (...request: RequestSpec) => replyOf(await (await sendOnce(request)).json())

export const askAccount = (path: string, body: object) =>
  ask('makes', 'POST', `/api/server/${path}`, body, headers)
export const readProfile = () => ask('GET', '/api/server/profile', undefined, headers)
