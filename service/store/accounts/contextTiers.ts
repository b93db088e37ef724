import { type TierId, tierCatalogue } from '../../../contract/chat/contextTiers.ts'
import { characterRows } from '../characters/characterRows.ts'
import type { Store } from '../store.ts'

export { type TierId, tierCatalogue }

const tierKey = `iif(exists (select 1 from skill where character_id = character.id), key, 'agent_' || key)`

/** An imported file may name a tier that has no price. */
function tierIn(row: unknown) {
  const tier = (row as { tier: TierId } | undefined)?.tier
  return tier && Object.hasOwn(tierCatalogue, tier) ? tier : undefined
}

const byKey = <Value>(rows: unknown[]): Record<string, Value> =>
  Object.fromEntries((rows as { key: string; value: Value }[]).map(({ key, value }) => [key, value]))

/** The tiers that an account has chosen. A character's key is a skill's slug, or "agent_" and an agent's id. */
export function contextTiers(store: Store) {
  const { db } = store
  const characters = store.use(characterRows)
  const findDefault = db.prepare('select tier from default_tier where account_id = ?')
  const writeDefault = db.prepare('insert or replace into default_tier values (?, ?)')
  const findOwn = db.prepare('select tier from character_tier where character_id = ? and character_key = ?')
  const writeOwn = db.prepare('insert or replace into character_tier values (?, ?, ?)')
  const removeOwn = db.prepare('delete from character_tier where character_id = ? and character_key = ?')
  const overrides = db.prepare(
    'select character_key as key, tier as value from character_tier join character on id = character_id where account_id = ?',
  )
  const rounds = db.prepare(`
    select ${tierKey} as key, count(*) as value from chat_message join character on id = character_id
    where account_id = ? and role = 'user' group by character.id`)

  return {
    /** The character's own tier, else the account's default; without a key the default. */
    of(account: number, key = ''): TierId {
      const id = characters.idOf(account, key)
      return tierIn(findOwn.get(id ?? null, key)) ?? tierIn(findDefault.get(account)) ?? 'free'
    },
    overrides: (account: number) => byKey<TierId>(overrides.all(account)),
    /** How often the user has spoken to each character. */
    rounds: (account: number) => byKey<number>(rounds.all(account)),
    /** A null key means the default; a null tier drops the choice. */
    choose(account: number, key: string | null, tier: TierId | null) {
      if (!key) writeDefault.run(account, tier ?? 'free')
      else if (tier) writeOwn.run(characters.ensure(account, key), key, tier)
      else removeOwn.run(characters.idOf(account, key) ?? null, key)
    },
  }
}
