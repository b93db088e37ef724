import { newKey } from '../../kit/ids.ts'

/**
 * What a write does. It decides which tries are one and the same to the service, which carries each out only once.
 * - `sets` a state, only asks for one, or counts: every tap is carried out anew, since another device may have changed the
 *   state after an answer got lost. Only automatic repeats count as one.
 * - `makes` something, or removes it: an equal write soon after a lost answer is the same one.
 * - `buys('…')`: it buys something, or does what nobody can take back. The same purchase is the same write until its
 *   answer has come, also after a reload: see `openRequests.ts`.
 */
export type Effect = 'sets' | 'makes' | Purchase

export interface Purchase {
  /** `asked` is the body, or the address of a request without one. */
  keyFor(asked: string): string
  answered(): void
}

/** For a write whose caller knows best which tries are one and the same. */
export const under = (key: string): Purchase => ({ keyFor: () => key, answered() {} })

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

/** The key under which the service carries a write out only once. */
export function writeKey(effect: Effect, url: string, init: RequestInit): string {
  if (typeof effect === 'object') return effect.keyFor(typeof init.body === 'string' ? init.body : url)
  const fingerprint = fingerprintOf(url, init)
  const open =
    effect === 'makes' &&
    unanswered.find((write) => write.fingerprint === fingerprint && Date.now() - write.at < KEPT)
  return open ? open.key : newKey('w-')
}

/** Remembers the key of a write while it has no answer. */
export async function noteAnswer(url: string, init: RequestInit, key: string, sent: Promise<Response>) {
  try {
    const response = await sent
    forgetUnanswered(url)
    return response
  } catch (failure) {
    const fingerprint = fingerprintOf(url, init)
    const others = unanswered.filter(
      (write) => write.fingerprint !== fingerprint && Date.now() - write.at < KEPT,
    )
    const lost = fingerprint ? [{ family: familyOf(url), fingerprint, key, at: Date.now() }] : []
    unanswered = [...others, ...lost]
    throw failure
  }
}

/** Once a write is answered, all keys of its family are dropped: who then makes the same again wants another. */
export function forgetUnanswered(url: string) {
  const family = familyOf(url)
  unanswered = unanswered.filter((write) => write.family !== family)
}
