import type { Store } from '../store.ts'

/** What users tell about themselves; the nickname belongs to the account. */
interface Profile {
  gender: string
  /** "__img__" for an uploaded picture, an address, or a short text. */
  avatar: string
  bio: string
  age: number | null
  /** YYYY-MM-DD or empty. */
  birthday: string
}

export interface FullProfile extends Profile {
  phone: string | null
  email: string | null
  nickname: string
  credits: number
  created_at: number
}

export function profiles(store: Store) {
  const { db } = store
  const find = db.prepare(`
    select phone, email, nickname, credits, created_at, coalesce(gender, '') as gender, coalesce(avatar, '') as avatar,
      coalesce(bio, '') as bio, age, coalesce(birthday, '') as birthday
    from account left join profile on account_id = id where id = ?`)
  const bornOn = db.prepare(
    'select 1 from profile where account_id = ? and substr(birthday, 6) = substr(?, 6)',
  )
  const rename = db.prepare('update account set nickname = ? where id = ?')
  const write = db.prepare('insert or replace into profile values (?, ?, ?, ?, ?, ?)')

  const read = (account: number) => {
    const row = find.get(account) as FullProfile | undefined
    if (!row) throw new Error(`There is no account ${account}`)
    return row
  }

  return {
    read,
    /** `day` as YYYY-MM-DD. */
    isBirthday: (account: number, day: string) => bornOn.get(account, day) !== undefined,
    /** Fields that are left out stay as they are. */
    change(account: number, { nickname, ...changes }: Partial<Profile> & { nickname?: string }) {
      store.transaction(() => {
        if (nickname !== undefined) rename.run(nickname, account)
        const { gender, avatar, bio, age, birthday } = { ...read(account), ...changes }
        write.run(account, gender, avatar, bio, age, birthday)
      })
    },
  }
}
