import { randomBytes, scrypt, scryptSync, timingSafeEqual } from 'node:crypto'
import { promisify } from 'node:util'

const derive = promisify<string, Buffer, number, Buffer>(scrypt)
const length = 32
const join = (salt: Buffer, hash: Buffer) => `scrypt:${salt.toString('base64')}:${hash.toString('base64')}`

export async function hashPassword(password: string) {
  const salt = randomBytes(16)
  return join(salt, await derive(password, salt, length))
}

/** Synchronous, for the first start only, when no request is waiting. */
export function hashPasswordNow(password: string) {
  const salt = randomBytes(16)
  return join(salt, scryptSync(password, salt, length))
}

const nobodysSalt = randomBytes(16)

/** Takes equally long for an unknown account, so that timing doesn't reveal which accounts exist. */
export async function isPassword(password: string, stored: string | null | undefined) {
  const [, salt, hash] = stored?.split(':') ?? []
  const given = await derive(password, salt ? Buffer.from(salt, 'base64') : nobodysSalt, length)
  return hash !== undefined && timingSafeEqual(given, Buffer.from(hash, 'base64'))
}
