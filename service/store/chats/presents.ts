/*
 * Records the presents given to a character and reads them back as the latest descriptions or as
 * the gift ids since a moment.
 */
import type { Store } from '../store.ts'

interface Present {
  description: string
  created_at: number
}

/** What the user has given to each character. */
export function presents({ db }: Store) {
  const add = db.prepare(
    'insert into present (character_id, gift_id, description, created_at) values (?, ?, ?, ?) returning id',
  )
  // Goes by id, so presents with the same `created_at` still have a definite order.
  const latest = db.prepare(
    'select description, created_at from present where character_id = ? order by id desc limit ?',
  )
  // A gift given three times comes back once, and a present stored without a gift id not at all.
  // One made exactly at the given moment counts.
  const gifts = db.prepare(
    'select distinct gift_id from present where character_id = ? and created_at >= ? and gift_id is not null',
  )

  return {
    add: (character: number, description: string, giftId: string | undefined, now: number) =>
      (add.get(character, giftId ?? null, description, now) as { id: number }).id,
    /** Newest first. */
    latest: (character: number, count: number) => latest.all(character, count) as unknown as Present[],
    giftIdsSince: (character: number, since: number) =>
      gifts.all(character, since).map((row) => (row as { gift_id: string }).gift_id),
  }
}
