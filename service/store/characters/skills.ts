/*
 * Keeps skills, each split over two rows that share an id: a character row, which holds the
 * account and the key, and a `skill` row with the columns named in `changeable`. Reads join the
 * two into one object. `add` and `change` write both within a transaction, so that neither half is
 * changed without the other.
 */
import type { Store } from '../store.ts'
import { characterRows } from './characterRows.ts'

/** A skill together with its character row; `profile` and `voice` are JSON. */
export interface StoredSkill {
  id: number
  account_id: number
  slug: string
  name: string
  gender: string
  age: number | null
  avatar: string
  profile: string
  voice: string | null
  impression: string
  temperature: number | null
  style_tags: string
  boundaries: string
  image_sharing: string
  persona: string
  memory: string
  signature: string
  official: number
  auto_read: number | null
  read_until: number
  extracted_until: number
  created_at: number
  updated_at: number
}

/** What may be given when a character is made, and changed later. */
export type SkillFields = Partial<
  Omit<StoredSkill, 'id' | 'account_id' | 'slug' | 'created_at' | 'updated_at'>
>

/**
 * The `last_` fields are null for a character without messages.
 */
export interface ListedRow extends StoredSkill {
  last_at: number | null
  last_content: string | null
  last_more: string | null
  unread: number
}

/** The columns of the table `skill`; the other fields lie in the character row. */
const changeable = new Set([
  'name',
  'gender',
  'age',
  'avatar',
  'profile',
  'voice',
  'impression',
  'temperature',
  'style_tags',
  'boundaries',
  'image_sharing',
  'persona',
  'signature',
  'official',
] satisfies (keyof SkillFields)[])

export function skills(store: Store) {
  const { db } = store
  const shared = store.use(characterRows)
  const select = 'select character.*, key as slug, skill.*'
  const from = 'from skill join character on id = skill.character_id'
  const find = db.prepare(`${select} ${from} where account_id = ? and key = ?`)
  const byId = db.prepare(`${select} ${from} where id = ?`)
  // Inserts nothing when the character already has a skill row or belongs to an agent; `add` below
  // tells both cases by the count of changed rows.
  const add = db.prepare(`
    insert or ignore into skill (character_id) select ?1 where not exists (select 1 from agent where character_id = ?1)`)
  // Official skills come first, then the most recently active. Message times are divided by 1000
  // to compare with `created_at`: 1700000000500 counts as 1700000000. A skill without messages is
  // placed by its creation time. Unread are the assistant's messages later than `read_until`.
  const list = db.prepare(`
    ${select}, last.at as last_at, last.content as last_content, last.more as last_more,
      (select count(*) from chat_message
        where character_id = character.id and at > read_until and role = 'assistant') as unread
    ${from} left join chat_message last on last.character_id = character.id
      and last.at = (select max(at) from chat_message where character_id = character.id)
    where account_id = ?
    order by official desc, coalesce(last.at / 1000, created_at) desc, id`)

  // Fields that are undefined stay as they are, while null is written.
  function change(id: number, fields: SkillFields) {
    const given = Object.entries(fields).filter(
      ([name, value]) => value !== undefined && changeable.has(name as never),
    )
    // Names become part of the SQL, which is why only those in `changeable` get this far. Name and
    // age give `name = ?, age = ?`, and the values must follow in the same order.
    const set = given.map(([name]) => `${name} = ?`).join(', ')
    store.transaction(() => {
      shared.change(id, fields)
      // With no column to set, the update wouldn't be valid SQL; the character row may still have
      // changed.
      if (set)
        db.prepare(`update skill set ${set} where character_id = ?`).run(
          ...given.map(([, value]) => value),
          id,
        )
    })
  }

  return {
    list: (account: number) => list.all(account) as unknown as ListedRow[],
    find: (account: number, slug: string) => find.get(account, slug) as StoredSkill | undefined,
    byId: (id: number) => byId.get(id) as StoredSkill | undefined,
    /** The id of the new character; undefined when a skill or an agent has that key already. */
    add: (account: number, slug: string, fields: SkillFields, now: number) =>
      store.transaction(() => {
        // The character row has to come first, since its id is the key of the skill row.
        const id = shared.ensureExact(account, slug, now)
        if (add.run(id).changes === 0) return undefined
        change(id, fields)
        return id
      }),
    change,
    touch: shared.touch,
  }
}
