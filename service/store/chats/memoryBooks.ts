import type { MemoryAccessLevel } from '../../../contract/characters/memories.ts'
import { sha256Hex } from '../../digest.ts'
import type { Store } from '../store.ts'
import { unreadTurns } from './unreadTurns.ts'

/** An entry of the shared book that no character wrote. */
export interface UserNote {
  id: number
  source_type: 'manual' | 'legacy_shared'
  content: string
  written_at: number
}

/** Names an entry that has no row of its own. */
export const digestOf = (text: string) => sha256Hex(text).slice(0, 20)

/** A line of a memory text without its bullet. */
export const entryOfLine = (line: string) => line.replace(/^\s*(?:[-·•]|\*(?!\*)|\d+[.、](?!\d))/, '').trim()

/** The entries of a memory text: its lines, but for headings and rules. */
export const entriesOfMemory = (memory: string) =>
  memory
    .split('\n')
    .map(entryOfLine)
    .filter((entry) => !/^(#|-*$|\*\*[^*]+\*\*[:：]?$)/.test(entry))

/** What the memory books hold beside the learnt facts and the characters' memory texts, and who may use them. */
export function memoryBooks(store: Store) {
  const { db } = store
  const notes = db.prepare('select * from user_note where account_id = ? order by written_at desc, id desc')
  const addNote = db.prepare(
    `insert into user_note (account_id, source_type, content, written_at, first_written_at)
     values (?, ?, ?, ?, ?)`,
  )
  const isWrittenAt = db.prepare(
    'select 1 from user_note where account_id = ? and source_type = ? and first_written_at = ?',
  )
  const changeNote = db.prepare(
    `update user_note set content = ?, written_at = ? where account_id = ? and id = ? and source_type = 'manual'`,
  )
  const removeNote = db.prepare('delete from user_note where account_id = ? and id = ?')
  const paused = db.prepare('select 1 from memory_pause where account_id = ?')
  const pause = db.prepare('insert or ignore into memory_pause (account_id) values (?)')
  const resume = db.prepare('delete from memory_pause where account_id = ?')
  const level = db.prepare('select level from memory_access where character_id = ?')
  const setLevel = db.prepare('insert or replace into memory_access (character_id, level) values (?, ?)')
  const dates = db.prepare('select digest, written_at from memory_line where character_id = ?')
  const setDate = db.prepare(
    'insert or replace into memory_line (character_id, digest, written_at) values (?, ?, ?)',
  )

  return {
    /** Latest first. */
    notes: (account: number) => notes.all(account) as unknown as UserNote[],
    addNote(account: number, type: UserNote['source_type'], content: string, now: number) {
      // A restore knows a note by this time, so no two share one
      let firstWritten = now
      while (isWrittenAt.get(account, type, firstWritten)) firstWritten++
      return Number(addNote.run(account, type, content, now, firstWritten).lastInsertRowid)
    },
    /** False unless it is a note that this user wrote. */
    changeNote: (account: number, id: number, content: string, now: number) =>
      changeNote.run(content, now, account, id).changes === 1,
    removeNote: (account: number, id: number) => removeNote.run(account, id).changes === 1,

    isAutomatic: (account: number) => !paused.get(account),
    /** What was said before the change is never read for memories. */
    setAutomatic: (account: number, isOn: boolean) =>
      store.transaction(() => {
        ;(isOn ? resume : pause).run(account)
        store.use(unreadTurns).dropAll(account)
      }),
    levelOf: (character: number) => (level.get(character)?.level ?? 'write') as MemoryAccessLevel,
    setLevel: (character: number, chosen: MemoryAccessLevel) => void setLevel.run(character, chosen),

    /** By the digest of the entry. */
    lineDates: (character: number) =>
      new Map(dates.all(character).map((row) => [row.digest as string, row.written_at as number])),
    /** Dates the entries that a change of the memory text has brought. */
    dateNewLines(character: number, before: string, after: string, now: number) {
      const old = new Set(entriesOfMemory(before))
      store.transaction(() => {
        for (const entry of entriesOfMemory(after))
          if (!old.has(entry)) setDate.run(character, digestOf(entry), now)
      })
    },
  }
}
