/*
 * Keeps the characters of accounts in the `skill` table and reads them back, singly or as a list
 * with the last message and the unread count. A new row first gets only its account, slug and
 * times; its other fields then go through the same `change` that later edits use, within one
 * transaction. `change` leaves `updated_at` alone, so a caller that wants the new time noted calls
 * `touch` as well.
 */
import type { Store } from './store.ts'

/** A character as it is stored; `profile` and `voice` are JSON. */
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
 * The `last_` members are null for a character without messages, because the list joins the
 * messages from the left.
 */
export interface ListedRow extends StoredSkill {
  last_at: number | null
  last_content: string | null
  last_more: string | null
  unread: number
}

/**
 * These names go into the SQL text itself, where nothing can be bound, so only columns listed here
 * may reach it. `satisfies` rejects a name that isn't in `SkillFields` but doesn't notice a
 * missing one: a new field left out here would be dropped silently by `change`.
 */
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
  'memory',
  'signature',
  'official',
  'auto_read',
  'read_until',
  'extracted_until',
] satisfies (keyof SkillFields)[])

export function skills(store: Store) {
  const { db } = store
  const find = db.prepare('select * from skill where account_id = ? and slug = ?')
  const byId = db.prepare('select * from skill where id = ?')
  // `?3` fills both times, so they start equal. On a conflict no row is returned, which is how
  // `add` learns that the slug is taken.
  const add = db.prepare(
    `insert into skill (account_id, slug, created_at, updated_at) values (?1, ?2, ?3, ?3)
    on conflict do nothing returning id`,
  )
  const touch = db.prepare('update skill set updated_at = ? where id = ?')
  const remove = db.prepare('delete from skill where id = ?')
  // Official characters come first, then those with the latest message. `last.at` is divided by
  // 1000 to be comparable with `created_at`, which stands in where there is no message.
  const list = db.prepare(`
    select skill.*, last.at as last_at, last.content as last_content, last.more as last_more,
      (select count(*) from chat_message
        where skill_id = skill.id and at > skill.read_until and role = 'assistant') as unread
    from skill left join chat_message last on last.skill_id = skill.id
      and last.at = (select max(at) from chat_message where skill_id = skill.id)
    where account_id = ?
    order by official desc, coalesce(last.at / 1000, skill.created_at) desc, skill.id`)

  // Undefined leaves a column as it is, while null is written: `{ name: 'Lin', age: undefined,
  // voice: null }` becomes `name = ?, voice = ?`.
  function change(id: number, fields: SkillFields) {
    const given = Object.entries(fields).filter(
      ([name, value]) => value !== undefined && changeable.has(name as never),
    )
    // An empty `set` would be a syntax error in SQL.
    if (given.length === 0) return
    const set = given.map(([name]) => `${name} = ?`).join(', ')
    db.prepare(`update skill set ${set} where id = ?`).run(...given.map(([, value]) => value), id)
  }

  return {
    list: (account: number) => list.all(account) as unknown as ListedRow[],
    find: (account: number, slug: string) => find.get(account, slug) as StoredSkill | undefined,
    byId: (id: number) => byId.get(id) as StoredSkill | undefined,
    /** The id of the new character; undefined when its slug is taken. */
    add: (account: number, slug: string, fields: SkillFields, now: number) =>
      store.transaction(() => {
        const row = add.get(account, slug, now) as { id: number } | undefined
        // With a taken slug, the existing character keeps its fields.
        if (row) change(row.id, fields)
        return row?.id
      }),
    change,
    /** Notes that something about the character has changed that lists sort by. */
    touch: (id: number, now: number) => void touch.run(now, id),
    remove: (id: number) => void remove.run(id),
  }
}
