import type { CopiedMessage } from '../../../contract/privateChat.ts'
import type { Store } from '../store.ts'
import { extrasOf, type StoredMessage } from './messages.ts'

/**
 * The service's copy of a private chat. The client cuts replies into bubbles and stamps them itself, so the rows that
 * the service writes for a turn are provisional: the next import replaces them by the client's version.
 */
export function importedMessages(store: Store) {
  const { db } = store
  const list = db.prepare(`
    select at, role, content, more from chat_message
    where character_id = ? and at >= ? and (is_imported or is_pushed or ?) order by at`)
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
    'select at from chat_message where character_id = ? and (is_imported or is_pushed)',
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
     * Makes lasting the rows of a turn that no client took part in, so that the next import doesn't replace them. Each
     * gets a millisecond of its own, by which clients tell messages apart.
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

    /** Provisional rows are of use only to a client that has no history of its own. */
    list: (character: number, withProvisional: boolean, from = 0): CopiedMessage[] =>
      (list.all(character, from * 1000, Number(withProvisional)) as unknown as StoredMessage[]).map(
        (row) => ({
          role: row.role,
          content: row.content,
          ts: Math.floor(row.at / 1000),
          images: extrasOf(row).images,
        }),
      ),

    countBefore: (character: number, ts: number) =>
      (countBefore.get(character, ts * 1000) as { count: number }).count,

    /**
     * Adds the client's messages and removes those with the given times. Other messages stay, so that a device which
     * holds only a part of the chat can't wipe the rest.
     */
    import(character: number, messages: CopiedMessage[], removed: number[]) {
      const times = [...messages.map(({ ts }) => ts), ...removed].sort((a, b) => a - b)
      const [first, last] = [times[0], times.at(-1)]
      if (first === undefined || last === undefined) return
      store.transaction(() => {
        for (const ts of removed) removeAt.run(character, ts * 1000)
        removeProvisional.run(
          character,
          first * 1000,
          removed.length ? Number.MAX_SAFE_INTEGER : last * 1000 + 999,
        )
        const known = new Set((places.all(character) as { at: number }[]).map(({ at }) => at))
        const taken = new Set<number>()
        for (const { role, content, ts, images } of messages) {
          let at = ts * 1000
          while (taken.has(at)) at++ // Old histories have several messages in one millisecond
          taken.add(at)
          if (!known.has(at))
            add.run(character, at, role, content, images?.length ? JSON.stringify({ images }) : null)
        }
      })
    },
  }
}
