import type { Store } from './store.ts'

export type FactKind = 'name' | 'likes' | 'dislikes' | 'job' | 'place' | 'pet' | 'birthday' | 'plan'

/** Something the user has told a character about themselves. */
export interface Fact {
  kind: FactKind
  value: string
  /** The message that told it. */
  at: number
  /** When a plan comes true, in epoch milliseconds. */
  due: number | null
}

export function facts(store: Store) {
  const { db } = store
  const all = db.prepare(
    'select kind, value, at, due from chat_fact where character_id = ? order by at desc limit 100',
  )
  const add = db.prepare(`
    insert into chat_fact (character_id, kind, value, at, due) values (?1, ?2, ?3, ?4, ?5)
    on conflict do update set at = ?4, due = ?5`)
  const forget = db.prepare('delete from chat_fact where character_id = ? and at = ?')
  const remove = db.prepare('delete from chat_fact where character_id = ? and kind = ? and value = ?')
  const clear = db.prepare('delete from chat_fact where character_id = ?')

  return {
    /** Latest first. */
    of: (character: number) => all.all(character) as unknown as Fact[],
    add: (character: number, { kind, value, at, due }: Fact) => void add.run(character, kind, value, at, due),
    /** Forgets what one message told. */
    forget: (character: number, at: number) => void forget.run(character, at),
    remove: (character: number, { kind, value }: Pick<Fact, 'kind' | 'value'>) =>
      void remove.run(character, kind, value),
    clear: (character: number) => void clear.run(character),
  }
}
