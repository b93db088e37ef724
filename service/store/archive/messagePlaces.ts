import type { Store } from '../store.ts'
import { jsonRecordOf, keyOf, type Row, type Value } from './archivedTables.ts'
import type { Writes } from './undoLog.ts'

/** The user may have rewritten it since, on either side. */
const isSameMessage = (one: Row, other: Row) =>
  one.role === other.role &&
  (one.content === other.content || [one, other].some(({ more }) => jsonRecordOf(more)?.edited))

const notes = { name: 'removed_message', primaryKey: ['character_id', 'at'] }

/** Finds each message of a backup its place in the chat that is here. */
export function messagePlaces({ db }: Store, writes: Writes) {
  const messageAt = db.prepare(
    'select role, content, more from chat_message where character_id = ? and at = ?',
  )
  const isPrivate = db.prepare('select 1 from agent where character_id = ?')
  const removedAt = db.prepare('select * from removed_message where character_id = ? and at = ?')
  const removedUpTo = db.prepare('select * from removed_message where character_id = ? and at < ?')
  const firstMessage = db.prepare('select min(at) as at from chat_message where character_id = ?')
  const questionBefore = db.prepare(
    "select max(at) as at from chat_message where character_id = ? and role = 'user' and at < ?",
  )
  const answerTo = db.prepare(`
    select 1 from chat_message where character_id = ?1 and at > ?2 and role = 'assistant' and not is_pushed and not exists (
      select 1 from chat_message as next
      where next.character_id = ?1 and next.role = 'user' and next.at > ?2 and next.at < chat_message.at)
    limit 1`)
  /** The last question that was looked at, by chat. */
  const questions = new Map<Value, { at: Value; isAnswered: boolean }>()
  const chats = new Map<Value, { isPrivate: boolean; beginsAt: number; isBack: boolean }>()

  /** As it was before the restore. */
  function chatOf(character: Value, lastPlace: number) {
    const chat = chats.get(character) ?? {
      isPrivate: Boolean(isPrivate.get(character)),
      // Where the backup's last message stands, the chat wasn't cleared since
      beginsAt: messageAt.get(character, lastPlace)
        ? 0
        : Number(firstMessage.get(character)?.at ?? Number.POSITIVE_INFINITY),
      isBack: false,
    }
    chats.set(character, chat)
    return chat
  }

  /** Whether the chat here had an answer before the restore, in whatever words. */
  function isAnswered(character: Value, at: Value) {
    const question = questionBefore.get(character, at)?.at as Value
    const known = questions.get(character)
    if (known && known.at === question) return known.isAnswered
    const asked = { at: question, isAnswered: Boolean(answerTo.get(character, question ?? 0)) }
    questions.set(character, asked)
    return asked.isAnswered
  }

  return {
    /**
     * False when the message is here already, or was removed here. `isOwnVersion`: an older service wrote it, and replaced
     * it when the device handed over its bubbles of the reply, which may have happened since the backup. `lastPlace` is
     * that of the last message which the backup has of the chat.
     */
    add(message: Row, insert: (row: Row) => boolean, { isOwnVersion = false, lastPlace = 0 }) {
      const { character_id: character = null, at = null, role, is_pushed } = message
      const first = Number(at)
      const there = (place: number) => messageAt.get(character, place) as Row | undefined
      const chat = chatOf(character, lastPlace)
      const removed = removedAt.get(character, at) as Row | undefined
      // A single message was removed for good; a backup is what brings back a chat that was cleared, which holds nothing
      // older than what has been said since
      if (removed && first > chat.beginsAt) return false
      const isReply = isOwnVersion && chat.isPrivate && role === 'assistant' && !is_pushed
      if (isReply && isAnswered(character, at)) return false
      if (insert(message)) {
        if (removed) writes.remove(notes, removed)
        chat.isBack ||= removed !== undefined
        return true
      }
      // Two devices can write in the same microsecond, above all after a clock was set back. The messages then stand side
      // by side, in either order. In a private chat the place alone names the message
      const holder = there(first)
      if (!holder || chat.isPrivate || isSameMessage(holder, message)) return false
      for (let place = first - 1, row = there(place); row; row = there(--place))
        if (isSameMessage(row, message)) return false
      for (let place = first + 1; ; place++) {
        const row = there(place)
        if (!row) return insert({ ...message, at: place })
        if (isSameMessage(row, message)) return false
      }
    },
    /**
     * Call it after the last message. Where the backup has brought a cleared chat back, a newer one may still bring the
     * rest. What had been removed before the backup, which `removedBefore` gives, stays so.
     */
    *reopenCleared(removedBefore: () => Row[]) {
      const reopened = [...chats].filter(([, { isBack }]) => isBack)
      const before = new Set(
        reopened.length > 0 ? removedBefore().map((note) => keyOf(note, notes.primaryKey)) : [],
      )
      for (const [character, { beginsAt }] of reopened)
        for (const note of removedUpTo.all(character, beginsAt) as Row[]) {
          if (!before.has(keyOf(note, notes.primaryKey))) writes.remove(notes, note)
          yield
        }
    },
  }
}
