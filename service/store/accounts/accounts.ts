/*
 * Reads and changes the account rows of one store through statements that are prepared once, when
 * accounts(store) runs. Lookups return the row or undefined, while add answers with a record built
 * from its own input and the new id. Removal touches several tables and the disk, so its deletes
 * share one transaction.
 */
import { files } from '../files.ts'
import type { Store } from '../store.ts'

export interface Account {
  id: number
  phone: string | null
  email: string | null
  /** Hashed; null while the owner has set none. */
  password: string | null
  nickname: string
}

export type NewAccount = Partial<Omit<Account, 'id'>>

export function accounts(store: Store) {
  const { db } = store
  const columns = 'id, phone, email, password, nickname'
  const byId = db.prepare(`select ${columns} from account where id = ?`)
  const byPhone = db.prepare(`select ${columns} from account where phone = ?`)
  const byEmail = db.prepare(`select ${columns} from account where email = ?`)
  const add = db.prepare(
    'insert into account (phone, email, password, nickname, created_at) values (?, ?, ?, ?, ?) returning id',
  )
  const setPassword = db.prepare('update account set password = ? where id = ?')
  // `is` also matches null, where `=` would never be true, so one statement covers both the first
  // password and a change. No row is updated once the stored value differs from the former one.
  const replacePassword = db.prepare('update account set password = ? where id = ? and password is ?')
  const register = db.prepare('update account set password = ?, nickname = ?, invited_with = ? where id = ?')
  const remove = db.prepare('delete from account where id = ?')
  // ?1 lets a single bound id serve both lookups. Phone and email are read from the account row,
  // so this and removeSim must run before that row is deleted; later they would find nothing to
  // match.
  const removeCodes = db.prepare(
    'delete from code where target in (select phone from account where id = ?1 union select email from account where id = ?1)',
  )
  const removeSim = db.prepare('delete from sim where phone = (select phone from account where id = ?)')
  const any = db.prepare('select 1 from account limit 1')

  return {
    isEmpty: () => any.get() === undefined,
    byId: (id: number) => byId.get(id) as Account | undefined,
    byPhone: (phone: string) => byPhone.get(phone) as Account | undefined,
    byEmail: (email: string) => byEmail.get(email) as Account | undefined,
    add({ phone = null, email = null, password = null, nickname = '' }: NewAccount, now: number): Account {
      // `returning id` makes the insert yield a row, hence get instead of run. `add` is the
      // prepared statement here, since a shorthand method doesn't bind its own name.
      const { id } = add.get(phone, email, password, nickname, now) as { id: number }
      return { id, phone, email, password, nickname }
    },
    /** Deletes the account with all that it owns, files included. */
    remove(id: number) {
      const { removeFolder } = store.use(files) // Deletes from the disk after the commit
      store.transaction(() => {
        removeCodes.run(id)
        removeSim.run(id)
        remove.run(id)
        store.afterwards(() => removeFolder(id))
      })
    },
    setPassword: (id: number, password: string) => void setPassword.run(password, id),
    /** `former` is null for the first one; false when another password has been set meanwhile. */
    replacePassword: (id: number, former: string | null, password: string) =>
      replacePassword.run(password, id, former).changes === 1,
    // Completes a row that exists already, and replaces its password without comparing the former
    // one as replacePassword does.
    register(id: number, entries: { password: string; nickname: string; invitedWith: string }) {
      register.run(entries.password, entries.nickname, entries.invitedWith, id)
    },
  }
}
