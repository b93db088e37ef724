import { randomBytes, randomInt } from 'node:crypto'
import type { Context } from 'hono'
import { getCookie, setCookie } from 'hono/cookie'
import { sha256Hex } from '../digest.ts'
import { cameOverHttps } from '../guards/ownPages.ts'
import type { Service } from '../service.ts'
import { sims } from '../store/accounts/sims.ts'

const simCookie = 'rerev_sim'
const year = 365 * 24 * 3600

const randomPhone = () => `1${randomInt(3, 10)}${String(randomInt(1e9)).padStart(9, '0')}`

/**
 * Takes the place of the carrier that turns the token of a one-tap login into the phone's number. Each browser has a
 * number of its own, drawn when it first asks, so that nobody gets into an account that was there before.
 */
export function numberOfThisPhone(c: Context, { store }: Service): string {
  const known = store.use(sims)
  const held = getCookie(c, simCookie)
  const phone = held && known.phone(sha256Hex(held))
  if (phone) return phone
  const sim = randomBytes(32).toString('base64url')
  const secure = cameOverHttps(c)
  setCookie(c, simCookie, sim, { httpOnly: true, sameSite: 'Strict', path: '/', secure, maxAge: year })
  for (;;) {
    const drawn = randomPhone()
    if (known.add(sha256Hex(sim), drawn)) return drawn
  }
}
