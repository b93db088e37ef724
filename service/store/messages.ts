/*
 * Stores the messages of each conversation under the character's id and a place, `at`, which both
 * orders and identifies them. `add` chooses the place; the other methods read around it or use it
 * to name one message. Queries for the newest messages run backwards so that the limit cuts off
 * the old ones, and the rows are then reversed for reading. `messageOf` turns a row into the
 * contract's message and spreads the parsed extras back into it.
 */
import type { SkillMessage } from '../../contract/chat.ts'
import { stampOf } from './stamps.ts'
import type { Store } from './store.ts'

export type Role = 'user' | 'assistant'

/** What a message holds beside its words. */
export type MessageExtras = Omit<SkillMessage, 'role' | 'content' | 'ts'>

export interface StoredMessage {
  /** Epoch microseconds: the message's place and its key within the conversation. */
  at: number
  role: Role
  content: string
  /** `MessageExtras` as JSON. */
  more: string | null
}

export const extrasOf = ({ more }: Pick<StoredMessage, 'more'>): MessageExtras =>
  more ? (JSON.parse(more) as MessageExtras) : {}

export const messageOf = (row: StoredMessage): SkillMessage => ({
  role: row.role,
  content: row.content,
  ts: stampOf(row.at),
  ...extrasOf(row),
})

/**
 * In a LIKE pattern % and _ are wildcards, and the backslash is the escape sign itself, so all
 * three need one in front. A search for 50% becomes 50\% and finds only that text, not everything
 * with a 50 in it.
 */
const escapeLike = (text: string) => text.replace(/[\\%_]/g, (sign) => `\\${sign}`)

/** The conversations with skill characters, each by the id of its character. */
export function messages(store: Store) {
  const { db } = store
  const columns = 'at, role, content, more'
  const last = db.prepare('select max(at) as at from chat_message where skill_id = ?')
  // Names no columns, so the values must stay in the order of the table's own columns.
  const add = db.prepare('insert into chat_message values (?, ?, ?, ?, ?)')
  const before = db.prepare(
    `select ${columns} from chat_message where skill_id = ? and at < ? order by at desc limit ?`,
  )
  const after = db.prepare(
    `select ${columns} from chat_message where skill_id = ? and at > ? order by at limit ?`,
  )
  // The inner limit ends the scan after that many rows, so a long conversation isn't counted to
  // its end and the result never exceeds the limit.
  const countAfter = db.prepare(
    'select count(*) as count from (select 1 from chat_message where skill_id = ? and at > ? limit ?)',
  )
  const lastOf = db.prepare(
    `select ${columns} from chat_message where skill_id = ? and role = ? order by at desc limit 1`,
  )
  const find = db.prepare(`select ${columns} from chat_message where skill_id = ? and at = ?`)
  const found = db.prepare(`
    select ${columns} from chat_message where skill_id = ?1 and content like ?2 escape '\\'
    order by at desc limit ?3`)
  const rewrite = db.prepare('update chat_message set content = ?, more = ? where skill_id = ? and at = ?')
  const remove = db.prepare('delete from chat_message where skill_id = ? and at = ?')
  const clear = db.prepare('delete from chat_message where skill_id = ?')

  return {
    /** Keeps a message behind all others of its conversation, whatever the clock says, and gives its place. */
    add(skill: number, role: Role, content: string, extras: MessageExtras, now: number): number {
      // Without messages `max` still gives a row, but with null in it.
      const latest = (last.get(skill) as { at: number | null }).at ?? 0
      // Milliseconds become microseconds, which leaves room for several messages in one
      // millisecond. With `now` at 5 the place is 5000; if the last message is at 5000 already, or
      // at 7000 because the clock went back, the new one gets 5001 or 7001.
      const at = Math.max(now * 1000, latest + 1)
      // Extras that are all undefined are stored as null, which `extrasOf` reads as an empty
      // object.
      const more = Object.values(extras).some((value) => value !== undefined) ? JSON.stringify(extras) : null
      add.run(skill, at, role, content, more)
      return at
    },
    /** The last messages before a place, oldest first. */
    before: (skill: number, at: number, limit: number) =>
      (before.all(skill, at, limit) as unknown as StoredMessage[]).reverse(),
    // Uses a place beyond any real one, so that the query for earlier messages starts at the end.
    latest: (skill: number, limit: number) =>
      (before.all(skill, Number.MAX_SAFE_INTEGER, limit) as unknown as StoredMessage[]).reverse(),
    after: (skill: number, at: number, limit: number) =>
      after.all(skill, at, limit) as unknown as StoredMessage[],
    countAfter: (skill: number, at: number, most: number) =>
      (countAfter.get(skill, at, most) as { count: number }).count,
    lastOf: (skill: number, role: Role) => lastOf.get(skill, role) as StoredMessage | undefined,
    find: (skill: number, at: number) => find.get(skill, at) as StoredMessage | undefined,
    /** The latest messages that hold the text, oldest first. */
    search: (skill: number, text: string, limit: number) =>
      (found.all(skill, `%${escapeLike(text)}%`, limit) as unknown as StoredMessage[]).reverse(),
    // The message keeps its place. Empty extras are stored as {} here rather than null, and both
    // read back the same.
    rewrite: (skill: number, at: number, content: string, extras: MessageExtras) =>
      void rewrite.run(content, JSON.stringify(extras), skill, at),
    remove: (skill: number, at: number) => remove.run(skill, at).changes === 1,
    clear: (skill: number) => void clear.run(skill),
  }
}
