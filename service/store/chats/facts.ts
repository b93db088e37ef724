import type { Store } from '../store.ts'
import { memoryBooks } from './memoryBooks.ts'

export const factKinds = ['name', 'likes', 'dislikes', 'job', 'place', 'pet', 'birthday', 'plan'] as const
export type FactKind = (typeof factKinds)[number]

/** Something the user has told a character about themselves. */
export interface Fact extends Learnt {
  kind: FactKind
}

/** What a character has learnt: a fact, or a note, which is a whole sentence as a model has put it. */
export interface Learnt {
  kind: FactKind | 'note'
  value: string
  /** The message that told it. */
  at: number
  /** When a plan comes true, in epoch milliseconds. */
  due: number | null
}

/** A fact in the book that all characters share, with the character who wrote it there. */
export interface SharedFact extends Learnt {
  character_id: number
}

export function facts(store: Store) {
  const { db } = store
  const all = db.prepare('select kind, value, at, due from chat_fact where character_id = ? order by at desc')
  const add = db.prepare(`
    insert into chat_fact (character_id, kind, value, at, due, is_shared)
    select id, ?2, ?3, ?4, ?5, ?6 = 'write' from character
    where id = ?1 and account_id not in (select account_id from memory_pause)
    on conflict do update set at = ?4, due = ?5, is_shared = ?6 = 'write' or (?6 = 'read' and is_shared)`)
  const unshared = db.prepare(
    'select kind, value, at, due from chat_fact where character_id = ? and not is_shared order by at desc',
  )
  const shared = db.prepare(`
    select character_id, kind, value, at, due from chat_fact join character on id = character_id
    where account_id = ? and is_shared order by at desc`)
  const forget = db.prepare('delete from chat_fact where character_id = ? and at between ? and ?')
  const remove = db.prepare('delete from chat_fact where character_id = ? and kind = ? and value = ?')
  const clear = db.prepare('delete from chat_fact where character_id = ?')

  return {
    /** What this character has learnt itself, in whichever book; latest first. Prompts take theirs from the books. */
    of: (character: number) => all.all(character) as unknown as Learnt[],
    unshared: (character: number) => unshared.all(character) as unknown as Learnt[],
    shared: (account: number) => shared.all(account) as unknown as SharedFact[],
    /** Into the shared book if the character may write there, else into its own; nowhere while the memory is paused. */
    add: (character: number, { kind, value, at, due }: Learnt, isPrivate = false) =>
      void add.run(
        character,
        kind,
        value,
        at,
        due,
        isPrivate ? 'none' : store.use(memoryBooks).levelOf(character),
      ),
    /** Forgets what one message told, or all messages up to `until`. */
    forget: (character: number, at: number, until = at) => void forget.run(character, at, until),
    remove: (character: number, { kind, value }: Pick<Learnt, 'kind' | 'value'>) =>
      void remove.run(character, kind, value),
    clear: (character: number) => void clear.run(character),
  }
}
