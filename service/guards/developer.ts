import type { Context } from 'hono'
import { createMiddleware } from 'hono/factory'
import type { Service } from '../service.ts'
import type { AuthEnv } from './authentication.ts'
import { Refusal } from './refusal.ts'

const UNLOCKED_MS = 2 * 3600_000

/** Until when each login is unlocked. In memory only: a restart locks all. */
const unlockedLogins = () => new Map<string, number>()

/** Which logins have passed the developer console's gate. */
export function developerGate(service: Service) {
  const until = service.store.use(unlockedLogins)
  const loginOf = (c: Context) => (c as Context<AuthEnv>).get('login')?.id ?? ''

  function assertUnlocked(c: Context) {
    if ((until.get(loginOf(c)) ?? 0) <= service.now()) throw new Refusal(403, '请先通过开发者验证')
  }

  return {
    unlock: (c: Context) => void until.set(loginOf(c), service.now() + UNLOCKED_MS),
    lock: (c: Context) => void until.delete(loginOf(c)),
    assertUnlocked,
    /** For routes behind `loggedIn`. */
    developersOnly: createMiddleware(async (c, next) => {
      assertUnlocked(c)
      await next()
    }),
  }
}
