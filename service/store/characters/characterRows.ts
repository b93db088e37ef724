import type { Store } from '../store.ts'

/** What skills and agents both have. */
export interface CharacterRow {
  /** What other tables reference; never used twice. */
  id: number
  account_id: number
  /** The slug of a skill or the id of an agent. */
  key: string
  memory: string
  auto_read: number | null
  /** Epoch microseconds: the last message that the user has seen, and the last one merged into the memory. */
  read_until: number
  extracted_until: number
  created_at: number
  updated_at: number
}

const changeable = ['memory', 'auto_read', 'read_until', 'extracted_until'] as const

type CharacterFields = Partial<Pick<CharacterRow, (typeof changeable)[number]>>

/** Some screens and settings name an agent as "agent_" + its id. */
export const withoutAgentPrefix = (key: string) => key.replace(/^agent_/, '')

/**
 * The row that all of a character's data references. It may have neither a skill nor an agent record: a character that
 * exists only on a device can still have a life or a portrait.
 */
export function characterRows(store: Store) {
  const { db } = store
  const exact = db.prepare('select id from character where account_id = ? and key = ?')
  const notSkill = db.prepare(`
    select id from character
    where account_id = ? and key = ? and not exists (select 1 from skill where character_id = character.id)`)
  const add = db.prepare(
    'insert into character (account_id, key, created_at, updated_at) values (?1, ?2, ?3, ?3) returning id',
  )
  const touch = db.prepare('update character set updated_at = ? where id = ?')
  const remove = db.prepare('delete from character where id = ?')
  const setters = changeable.map(
    (column) => [column, db.prepare(`update character set ${column} = ? where id = ?`)] as const,
  )

  const idIn = (row: unknown) => (row as { id: number } | undefined)?.id
  const idOf = (account: number, key: string) =>
    idIn(exact.get(account, key) ?? notSkill.get(account, withoutAgentPrefix(key)))
  const ensureExact = (account: number, key: string, now: number) =>
    idIn(exact.get(account, key) ?? add.get(account, key, now)) as number

  return {
    /** `key` is a slug, an agent's id or "agent_" + that id. */
    idOf,
    /** Like `idOf`, but makes the row when there is none. */
    ensure: (account: number, key: string, now = Date.now()) =>
      idOf(account, key) ?? ensureExact(account, withoutAgentPrefix(key), now),
    /** The row for a record that is being saved under exactly this key. */
    ensureExact,
    change: (id: number, fields: CharacterFields) => {
      for (const [column, set] of setters) if (fields[column] !== undefined) set.run(fields[column], id)
    },
    /** Notes a change that lists sort by. */
    touch: (id: number, now: number) => void touch.run(now, id),
    /** Deletes the character with all that references it, files included. */
    remove: (id: number) => store.transaction(() => void remove.run(id)),
  }
}
