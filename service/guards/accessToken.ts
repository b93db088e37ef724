import { sign, verify } from 'hono/jwt'
import type { Service } from '../service.ts'
import { secrets } from '../store/secrets.ts'

interface AccessToken {
  user_id: number
  /** The login that it belongs to; the token is invalid once that ends. */
  login: string
  /** Seconds since 1970. */
  exp: number
}

const key = ({ store }: Service) => store.use(secrets).of('access-token')

export const signToken = (service: Service, token: AccessToken) => sign({ ...token }, key(service), 'HS256')

/** The payload of a token signed by this service, even if expired; undefined for anything else. */
export async function readToken(service: Service, text: string): Promise<AccessToken | undefined> {
  try {
    return (await verify(text, key(service), { alg: 'HS256', exp: false })) as unknown as AccessToken
  } catch {
    return undefined
  }
}
