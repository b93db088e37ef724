/*
 * Notes when an account used a sticker of a pack and lists the stickers by latest use.
 */
import type { Store } from '../store.ts'

/** The market stickers that a user has sent. */
export function recentStickers({ db }: Store) {
  const note = db.prepare(
    'insert or replace into recent_sticker (account_id, pack_id, sticker_id, used_at) values (?, ?, ?, ?)',
  )
  // Where two stickers have the same `used_at`, the row with the higher rowid comes first.
  const latest = db.prepare(`
    select pack_id as packId, sticker_id as stickerId from recent_sticker
    where account_id = ? order by used_at desc, rowid desc limit ?`)

  return {
    note: (account: number, packId: string, stickerId: string, now: number) =>
      void note.run(account, packId, stickerId, now),
    latest: (account: number, limit: number) =>
      latest.all(account, limit) as { packId: string; stickerId: string }[],
  }
}
