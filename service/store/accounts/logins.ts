import { randomBytes } from 'node:crypto'
import { sha256Hex } from '../../digest.ts'
import type { Store } from '../store.ts'

export interface Login {
  id: string
  account_id: number
  /** 1 when the user asked to stay logged in. */
  remembered: number
}

/** The logins that this service holds. The browser has a random value in its cookie, the store only its digest. */
export function logins(store: Store) {
  const { db } = store
  const add = db.prepare('insert into login values (?, ?, ?, ?, ?)')
  const find = db.prepare('select id, account_id, remembered from login where id = ? and expires_at > ?')
  const extend = db.prepare('update login set expires_at = ? where id = ?')
  const end = db.prepare('delete from login where id = ?')
  const passOn = db.prepare('update channel set login_id = ? where login_id = ? and account_id = ?')
  const endAll = db.prepare('delete from login where account_id = ? and id <> ?')
  const clear = db.prepare('delete from login where expires_at <= ?')

  return {
    /** Returns the value for the cookie. */
    add(account: number, remembered: boolean, now: number, expiresAt: number) {
      const cookie = randomBytes(32).toString('base64url')
      clear.run(now)
      add.run(sha256Hex(cookie), account, Number(remembered), now, expiresAt)
      return { cookie, login: { id: sha256Hex(cookie), account_id: account, remembered: Number(remembered) } }
    },
    byCookie: (cookie: string, now: number) => find.get(sha256Hex(cookie), now) as Login | undefined,
    byId: (id: string, now: number) => find.get(id, now) as Login | undefined,
    extend: (id: string, expiresAt: number) => void extend.run(expiresAt, id),
    end: (id: string) => void end.run(id),
    /** The next login of the same browser and person keeps the messengers that were bound by the former one. */
    replaceByCookie(cookie: string, { id, account_id }: Login) {
      const former = sha256Hex(cookie)
      passOn.run(id, former, account_id)
      end.run(former)
    },
    /** After a new password nobody stays logged in by the old one, except who set it. */
    endAll: (account: number, except = '') => void endAll.run(account, except),
  }
}
