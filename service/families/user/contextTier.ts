/*
 * Lets a user read and choose the context tier, for the account as a whole or for one character.
 * Reading gives the default, the overrides, the rounds and the catalogue in one reply. Choosing
 * checks the tier against that same catalogue and the slug against the account's characters before
 * anything is stored.
 */
import { Hono } from 'hono'
import * as v from 'valibot'
import { type ContextTierConfig, type TierId, tierCatalogue } from '../../../contract/chat/contextTiers.ts'
import { loggedIn } from '../../guards/authentication.ts'
import { checkedBody } from '../../guards/checkedBody.ts'
import { Refusal } from '../../guards/refusal.ts'
import { textUpTo } from '../../guards/schemas.ts'
import type { Service } from '../../service.ts'
import { contextTiers } from '../../store/accounts/contextTiers.ts'
import { characters } from '../../store/characters/characters.ts'

/** "None" comes as null or as an empty text. */
const Choice = v.object({
  tier: v.nullable(v.picklist(['', ...(Object.keys(tierCatalogue) as TierId[])])),
  slug: v.nullish(textUpTo(200)),
})

export function contextTier({ store }: Service) {
  const tiers = store.use(contextTiers)
  const known = store.use(characters)

  return new Hono<{ Variables: { account: number } }>()
    .use(loggedIn)
    .get('/', (c) => {
      const account = c.get('account')
      return c.json({
        default: tiers.of(account),
        current: tiers.overrides(account),
        rounds: tiers.rounds(account),
        tiers: tierCatalogue,
      } satisfies ContextTierConfig)
    })
    .put('/', async (c) => {
      const { tier, slug } = await checkedBody(c, Choice, { error: '没有这个档位' })
      // An empty or missing slug means the account's default, so there is no character to look up.
      if (slug && !known.findCharacter(c.get('account'), slug)) throw new Refusal(404, '没有这个角色')
      // The store takes null for "none": tier '' with slug agent_42 becomes null for that
      // character, which drops its override.
      tiers.choose(c.get('account'), slug || null, tier || null)
      return c.json({ ok: true })
    })
}
