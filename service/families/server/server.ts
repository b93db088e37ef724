/*
 * Puts the routes of the account family together under one root and adds two small ones that also
 * answer without a login.
 */
import { Hono } from 'hono'
import { chatCardStatusOf } from '../../../contract/chat/chatCards.ts'
import type { AuthEnv } from '../../guards/authentication.ts'
import { guessLimit } from '../../guards/limits.ts'
import { cardBag } from '../../money/cardBag.ts'
import type { Service } from '../../service.ts'
import { account } from './account.ts'
import { codes } from './codes.ts'
import { consent } from './consent.ts'
import { identity } from './identity.ts'
import { login } from './login.ts'
import { passwords } from './passwords.ts'
import { sunTimes } from './sunTimes.ts'

/** The account family, and what the client asks before anybody has logged in. */
export function server(service: Service) {
  // One limit for both route groups. With one each, a guesser would get a second set of tries at
  // the password change.
  const passwordGuesses = guessLimit(service)
  const routes = new Hono<AuthEnv>()
    .route('/', login(service, passwordGuesses))
    .route('/', codes(service))
    .route('/', consent(service))
    .route('/', passwords(service, passwordGuesses))
    .route('/', account(service))
    .route('/', identity(service))

  routes.get('/chatcard-status', (c) => {
    // Undefined when nobody is logged in; the client then gets the default status instead of a
    // 401.
    const account = c.get('account')
    return c.json(account === undefined ? chatCardStatusOf() : cardBag(service).status(account))
  })

  routes.get('/theme/sun-times', (c) => {
    // This is the time zone of the server process, not of the client, so everyone gets the same
    // sun times.
    const { timeZone } = Intl.DateTimeFormat().resolvedOptions()
    return c.json({ code: 0, ...sunTimes(service.now(), timeZone), source: 'noaa' }, 200, {
      'cache-control': 'no-store',
    })
  })
  return routes
}
