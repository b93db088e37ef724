import { characterRows } from '../characters/characterRows.ts'
import type { Store } from '../store.ts'

/** The subject of a life that hasn't begun yet. Every other subject is a day, as 2026-12-26. */
export const WORLD = 'world'

export interface LifeDraft {
  characterId: number
  account: number
  key: string
  subject: string
}

/** The parts of lives that wait for the model's wording. */
export function lifeDrafts(store: Store) {
  const { db } = store
  const rows = store.use(characterRows)
  const add = db.prepare('insert or ignore into life_draft (character_id, subject) values (?, ?)')
  const has = db.prepare('select 1 from life_draft where character_id = ? and subject = ?')
  const remove = db.prepare('delete from life_draft where character_id = ? and subject = ?')
  const all = db.prepare(`
    select character_id as characterId, account_id as account, key, subject
    from life_draft join character on id = character_id order by subject`)

  return {
    add: (account: number, key: string, subject: string) => void add.run(rows.ensure(account, key), subject),
    has: (account: number, key: string, subject: string) =>
      has.get(rows.idOf(account, key) ?? null, subject) !== undefined,
    all: () => all.all() as unknown as LifeDraft[],
    /** False when the draft is gone already, for instance with its character. */
    remove: ({ characterId, subject }: LifeDraft) => remove.run(characterId, subject).changes === 1,
  }
}
