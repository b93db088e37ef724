import type { Store } from '../store.ts'

interface Consent {
  item_key: string
  item_version: string
  signed_at: number
  choice: string
  user_id: string
  device_id: string
}

/** What each user agreed to, and when. */
export function consents({ db }: Store) {
  const add = db.prepare(`
    insert or ignore into consent (account_id, item_key, item_version, signed_at, choice, user_id, device_id)
    values (:account, :item_key, :item_version, :signed_at, :choice, :user_id, :device_id)`)

  return {
    /** A record that is posted twice is kept once. */
    add: (account: number, consent: Consent) => void add.run({ account, ...consent }),
  }
}
