import { newKey } from '../../kit/ids.ts'

/** After this time an identical write counts as a new one, not as a retry. */
const KEPT = 5 * 60_000

interface Unanswered {
  family: string
  fingerprint: string
  key: string
  at: number
}

let unanswered: Unanswered[] = []

export const isWrite = ({ method = 'GET' }: RequestInit) => !/^(get|head|options)$/i.test(method)

/** What writes on the same things have in common, such as "/api/chat". */
const familyOf = (url: string) => new URL(url, location.href).pathname.split('/', 3).join('/')

/** Only text can be compared; a form with files is a new one each time. */
const fingerprintOf = (url: string, { method, body }: RequestInit) =>
  body instanceof Object ? undefined : `${method} ${new URL(url, location.href)} ${body ?? ''}`

/**
 * The key under which the service carries a write out only once. A write that got no answer keeps its key, so that the
 * user who taps again isn't charged again.
 */
export function writeKey(url: string, init: RequestInit): string {
  const fingerprint = fingerprintOf(url, init)
  const open = unanswered.find((write) => write.fingerprint === fingerprint && Date.now() - write.at < KEPT)
  return open?.key ?? newKey('w-')
}

export function rememberUnanswered(url: string, init: RequestInit, key: string) {
  const fingerprint = fingerprintOf(url, init)
  if (fingerprint === undefined) return
  const others = unanswered.filter(
    (write) => write.fingerprint !== fingerprint && Date.now() - write.at < KEPT,
  )
  unanswered = [...others, { family: familyOf(url), fingerprint, key, at: Date.now() }]
}

/**
 * Once a write is answered, all keys of its family are dropped: switching something on, off and on again must send a
 * new "on", not replay the first one.
 */
export function forgetUnanswered(url: string) {
  const family = familyOf(url)
  unanswered = unanswered.filter((write) => write.family !== family)
}
