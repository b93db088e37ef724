import type { ChatTimestamp, SkillMessage } from '../../../contract/chat/chat.ts'
import type { Store } from '../store.ts'
import { placesOf, stampOf } from './stamps.ts'

type Role = 'user' | 'assistant'

/** What a message holds beside its words. */
export type MessageExtras = Omit<SkillMessage, 'role' | 'content' | 'ts'> & {
  /** For the model: the labels of the user's own stickers, and what the pictures show. */
  stickers?: string[]
  seen?: string
}

export interface StoredMessage {
  /** Epoch microseconds: the message's place and its key within the conversation. */
  at: number
  role: Role
  content: string
  /** `MessageExtras` as JSON. */
  more: string | null
  /** Said beside a song: 1 when an agent's private chat doesn't show it. */
  is_aside: number
  /** 1 while the device that asked for a reply may still replace it by its own bubbles. */
  is_draft: number
}

/** For what is said in a private chat, which devices hold too. */
interface SharedState {
  isAside?: boolean
  isDraft?: boolean
}

export const extrasOf = ({ more }: Pick<StoredMessage, 'more'>): MessageExtras =>
  more ? (JSON.parse(more) as MessageExtras) : {}

export const messageOf = (row: StoredMessage): SkillMessage => ({
  role: row.role,
  content: row.content,
  ts: stampOf(row.at),
  ...extrasOf(row),
})

export const moreOf = (extras: MessageExtras) =>
  Object.values(extras).some((value) => value !== undefined) ? JSON.stringify(extras) : null

const escapeLike = (text: string) => text.replace(/[\\%_]/g, (char) => `\\${char}`)

/** The conversations with skills and agents, each by the id of its character's row. */
export function messages(store: Store) {
  const { db } = store
  const columns = 'at, role, content, more, is_aside, is_draft'
  const last = db.prepare('select max(at) as at from chat_message where character_id = ?')
  const add = db.prepare(
    `insert into chat_message (character_id, ${columns}, is_pushed) values (?, ?, ?, ?, ?, ?, ?, ?)`,
  )
  const pushed = db.prepare(`select ${columns} from chat_message indexed by pushed_message
    where character_id = ? and is_pushed order by at desc limit ?`)
  const countPushed = db.prepare(`select count(*) as count from chat_message indexed by pushed_message
    where character_id = ? and is_pushed and at > ?`)
  const before = db.prepare(
    `select ${columns} from chat_message where character_id = ? and at < ? order by at desc limit ?`,
  )
  const after = db.prepare(
    `select ${columns} from chat_message where character_id = ? and at > ? order by at limit ?`,
  )
  const countAfter = db.prepare(
    'select count(*) as count from (select 1 from chat_message where character_id = ? and at > ? limit ?)',
  )
  const lastOf = db.prepare(
    `select ${columns} from chat_message where character_id = ? and role = ? order by at desc limit 1`,
  )
  const find = db.prepare(`select ${columns} from chat_message where character_id = ? and at = ?`)
  const found = db.prepare(`
    select ${columns} from chat_message where character_id = ?1 and content like ?2 escape '\\'
    order by at desc limit ?3`)
  const rewrite = db.prepare(
    'update chat_message set content = ?, more = ? where character_id = ? and at = ?',
  )
  const remove = db.prepare('delete from chat_message where character_id = ? and at = ?')

  function append(
    character: number,
    role: Role,
    content: string,
    extras: MessageExtras,
    now: number,
    { isAside = false, isDraft = false, isPushed = false } = {},
  ) {
    const latest = (last.get(character) as { at: number | null }).at ?? 0
    const at = Math.max(now * 1000, latest + 1)
    add.run(character, at, role, content, moreOf(extras), Number(isAside), Number(isDraft), Number(isPushed))
    return at
  }

  return {
    /** Appends a message after all others of its conversation, even if the clock went back, and returns its position. */
    add: (
      character: number,
      role: Role,
      content: string,
      extras: MessageExtras,
      now: number,
      state?: SharedState,
    ) => append(character, role, content, extras, now, state),
    /** Like `add`, for a message of the character that the client has yet to fetch: a follow-up, a planned message. */
    push: (character: number, content: string, extras: MessageExtras, now: number) =>
      append(character, 'assistant', content, extras, now, { isPushed: true }),
    /** Keeps a user's message at the place that the device gave it, and may have brought it to already. */
    addAt(character: number, content: string, extras: MessageExtras, at: number) {
      const there = find.get(character, at) as StoredMessage | undefined
      if (there) rewrite.run(there.content, moreOf({ ...extrasOf(there), ...extras }), character, at)
      else add.run(character, at, 'user', content, moreOf(extras), 0, 0, 0)
      return at
    },
    /** The last pushed messages, oldest first. */
    pushed: (character: number, limit: number) =>
      (pushed.all(character, limit) as unknown as StoredMessage[]).reverse(),
    countPushedAfter: (character: number, at: number) =>
      (countPushed.get(character, at) as { count: number }).count,
    /** The last messages before a place, oldest first. */
    before: (character: number, at: number, limit: number) =>
      (before.all(character, at, limit) as unknown as StoredMessage[]).reverse(),
    latest: (character: number, limit: number) =>
      (before.all(character, Number.MAX_SAFE_INTEGER, limit) as unknown as StoredMessage[]).reverse(),
    after: (character: number, at: number, limit: number) =>
      after.all(character, at, limit) as unknown as StoredMessage[],
    countAfter: (character: number, at: number, most: number) =>
      (countAfter.get(character, at, most) as { count: number }).count,
    lastOf: (character: number, role: Role) => lastOf.get(character, role) as StoredMessage | undefined,
    find: (character: number, at: number) => find.get(character, at) as StoredMessage | undefined,
    /** Where the message with this stamp stands, or would. */
    placeOf(character: number, ts: ChatTimestamp | undefined) {
      const places = placesOf(ts)
      return places.find((at) => find.get(character, at)) ?? places[0]
    },
    /** The latest messages that hold the text, oldest first. */
    search: (character: number, text: string, limit: number) =>
      (found.all(character, `%${escapeLike(text)}%`, limit) as unknown as StoredMessage[]).reverse(),
    rewrite: (character: number, at: number, content: string, extras: MessageExtras) =>
      void rewrite.run(content, JSON.stringify(extras), character, at),
    remove: (character: number, at: number) => remove.run(character, at).changes === 1,
  }
}
