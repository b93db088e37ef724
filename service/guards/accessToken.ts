import { sign, verify } from 'hono/jwt'
import type { Service } from '../service.ts'
import { secrets } from '../store/secrets.ts'

export interface AccessToken {
  user_id: number
  /** The login it was made for; it ends with that. */
  login: string
  /** Seconds since 1970. */
  exp: number
}

const key = ({ store }: Service) => store.use(secrets).of('access-token')

export const signToken = (service: Service, token: AccessToken) => sign({ ...token }, key(service), 'HS256')

/** What a token of this service says, also after its time; undefined for any other text. */
export async function readToken(service: Service, text: string): Promise<AccessToken | undefined> {
  try {
    return (await verify(text, key(service), { alg: 'HS256', exp: false })) as unknown as AccessToken
  } catch {
    return undefined
  }
}
