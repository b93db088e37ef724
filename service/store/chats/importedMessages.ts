import type { CopiedMessage } from '../../../contract/privateChat.ts'
import type { Store } from '../store.ts'
import { extrasOf, type StoredMessage } from './messages.ts'

const PAGE = 200

/**
 * The service's copy of a private chat. The client cuts replies into bubbles and stamps them itself, so the rows that
 * the service writes for a turn are provisional: the next import replaces them by the client's version.
 */
export function importedMessages(store: Store) {
  const { db } = store
  const list = db.prepare(`
    select at, role, content, more from chat_message
    where character_id = ? and at >= ? and (is_imported or is_pushed or ?) order by at limit ${PAGE}`)
  const countBefore = db.prepare(`
    select count(*) as count from chat_message where character_id = ? and at < ? and (is_imported or is_pushed)`)
  const removeAt = db.prepare(
    'delete from chat_message where character_id = ?1 and at between ?2 and ?2 + 999',
  )
  const removeProvisional = db.prepare(`
    delete from chat_message
    where character_id = ?1 and at between ?2 and ?3 and not is_imported and not is_pushed
      and at not in (select at from chat_turn where character_id = ?1 and answer is null)`)
  const places = db.prepare(
    'select at from chat_message where character_id = ? and at between ? and ? and (is_imported or is_pushed)',
  )
  const add = db.prepare(`
    insert into chat_message (character_id, at, role, content, more, is_imported) values (?, ?, ?, ?, ?, 1)
    on conflict do update set is_imported = 1`)
  const provisional = db.prepare(`
    select at from chat_message where character_id = ?1 and at between ?2 and ?3 and not is_imported and not is_pushed
      and at not in (select at from chat_turn where character_id = ?1 and answer is null)
    order by at`)
  const markImported = db.prepare('update chat_message set is_imported = 1 where character_id = ? and at = ?')
  const move = db.prepare('update or ignore chat_message set at = ?3 where character_id = ?1 and at = ?2')

  return {
    /**
     * Makes permanent the rows of a turn that no client took part in, so that the next import doesn't replace them.
     * Each gets a distinct millisecond, by which clients identify messages.
     */
    adopt: (character: number, from: number, to: number) =>
      store.transaction(() => {
        let free = 0
        const moves = (provisional.all(character, from, to) as { at: number }[]).map(({ at }) => {
          const place = Math.max(at, free)
          free = (Math.floor(place / 1000) + 1) * 1000
          return { at, place }
        })
        for (const { at, place } of moves.reverse()) {
          markImported.run(character, at)
          move.run(character, at, place)
        }
      }),

    /** Oldest first. Provisional rows are of use only to a client that has no history of its own. */
    *pages(character: number, withProvisional: boolean, from = 0): Generator<CopiedMessage[]> {
      for (let next = from * 1000; ; ) {
        const rows = list.all(character, next, Number(withProvisional)) as unknown as StoredMessage[]
        const last = rows.at(-1)
        if (!last) return
        next = last.at + 1
        yield rows.map((row) => ({
          role: row.role,
          content: row.content,
          ts: Math.floor(row.at / 1000),
          images: extrasOf(row).images,
        }))
      }
    },

    countBefore: (character: number, ts: number) =>
      (countBefore.get(character, ts * 1000) as { count: number }).count,

    /**
     * Adds the client's messages and removes those with the given times. Other messages stay, so that a device which
     * holds only a part of the chat can't wipe the rest. Yields after each transaction.
     */
    *import(character: number, messages: CopiedMessage[], removed: number[]) {
      const sorted = messages.toSorted((one, other) => one.ts - other.ts)
      const first = removed.reduce((one, other) => Math.min(one, other), sorted[0]?.ts ?? Infinity)
      for (let from = 0; from < removed.length; from += PAGE)
        yield store.transaction(() => {
          for (const ts of removed.slice(from, from + PAGE)) removeAt.run(character, ts * 1000)
        })

      let next = first * 1000
      for (let from = 0; from < sorted.length; from += PAGE) {
        const start = next
        const rows = sorted.slice(from, from + PAGE).map((message) => {
          // Old histories have several messages in one millisecond
          next = Math.max(next, message.ts * 1000) + 1
          return { ...message, at: next - 1 }
        })
        const end = Math.ceil(next / 1000) * 1000 - 1 // Of the last millisecond
        yield store.transaction(() => {
          removeProvisional.run(character, start, end)
          const known = new Set((places.all(character, start, end) as { at: number }[]).map(({ at }) => at))
          for (const { at, role, content, images } of rows)
            if (!known.has(at))
              add.run(character, at, role, content, images?.length ? JSON.stringify({ images }) : null)
        })
      }
      // The reply to a message that was taken back goes with it
      if (removed.length) removeProvisional.run(character, next, Number.MAX_SAFE_INTEGER)
    },
  }
}
