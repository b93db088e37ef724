import type { Store } from './store.ts'

/** How many rounds of a conversation a character keeps in mind, and what a round costs; in display order. */
export const tierCatalogue = {
  free: { rounds: 10, price: 2 },
  standard: { rounds: 20, price: 4 },
  advanced: { rounds: 40, price: 6 },
  pro: { rounds: 60, price: 8 },
}

export type TierId = keyof typeof tierCatalogue

const DEFAULT_KEY = ''

/** The tiers that an account has chosen. A character's key is a skill's slug, or "agent_" and an agent's id. */
export function contextTiers({ db }: Store) {
  const all = db.prepare('select character_key, tier from context_tier where account_id = ?')
  const find = db.prepare('select tier from context_tier where account_id = ? and character_key = ?')
  const write = db.prepare('insert or replace into context_tier values (?, ?, ?)')
  const remove = db.prepare('delete from context_tier where account_id = ? and character_key = ?')
  const chosen = (account: number, key: string) =>
    (find.get(account, key) as { tier: TierId } | undefined)?.tier

  return {
    /** The character's own tier, else the account's default; without a key the default. */
    of: (account: number, key = DEFAULT_KEY): TierId =>
      chosen(account, key) ?? chosen(account, DEFAULT_KEY) ?? 'free',
    overrides: (account: number): Record<string, TierId> =>
      Object.fromEntries(
        (all.all(account) as { character_key: string; tier: TierId }[])
          .filter(({ character_key }) => character_key !== DEFAULT_KEY)
          .map(({ character_key, tier }) => [character_key, tier]),
      ),
    /** A null key means the default; a null tier drops the choice. */
    choose(account: number, key: string | null, tier: TierId | null) {
      if (tier) write.run(account, key ?? DEFAULT_KEY, tier)
      else remove.run(account, key ?? DEFAULT_KEY)
    },
  }
}
