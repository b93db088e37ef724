/*
 * Gathers what charges an account by the day into one list and turns entries off, singly or in a
 * sweep. The features are built once from `paidServices`; the list asks each of them for its
 * running keys and merges the answers by key. A stop goes through the same features. The sweep
 * takes its targets from the list: the items whose key matches no character of the account.
 */
import { Hono } from 'hono'
import * as v from 'valibot'
import { type PaidServiceItem, paidServiceKinds } from '../../../contract/money/paidServices.ts'
import { dailyPrices } from '../../../contract/money/prices.ts'
import { loggedIn } from '../../guards/authentication.ts'
import { checkedBody } from '../../guards/checkedBody.ts'
import { TextId } from '../../guards/schemas.ts'
import type { Service } from '../../service.ts'
import { serviceSweeps } from '../../store/accounts/serviceSweeps.ts'
import { characters } from '../../store/characters/characters.ts'
import { localTime } from '../../store/localTime.ts'
import { paidServices } from './paidServices.ts'

const Stop = v.object({
  agent_id: TextId,
  service: v.nullish(v.picklist(paidServiceKinds)),
})
/**
 * A body without `dry_run` only previews; closing takes an explicit false.
 */
const Sweep = v.object({ dry_run: v.optional(v.boolean(), true) })

/** /api/services/: what charges by the day, in one list, and how to stop it. */
export function services(service: Service) {
  const { store, now } = service
  const known = store.use(characters)
  const sweeps = store.use(serviceSweeps)
  // A kind without an entry in `paidServices` is left out here, and so is neither listed nor
  // stopped.
  const features = paidServiceKinds.flatMap((kind) => {
    const feature = paidServices[kind]?.(service)
    return feature ? [{ kind, feature }] : []
  })

  function active(account: number): PaidServiceItem[] {
    const items = new Map<string, PaidServiceItem>()
    for (const { kind, feature } of features) {
      for (const key of feature.running(account)) {
        // Features that run for the same key share one item: life and moments for 42 give a single
        // entry with both flags true.
        const item = items.get(key) ?? idleItem(account, key)
        item.services[kind] = true
        items.set(key, item)
      }
    }
    return [...items.values()]
  }

  function idleItem(account: number, key: string): PaidServiceItem {
    // A key without a character still gets an item, named by the key itself, since the sweep finds
    // its targets among these items.
    const character = known.findCharacter(account, key)
    return {
      agent_id: key,
      name: character?.name ?? key,
      exists: character !== undefined,
      services: { moments: false, life: false, proactive: false },
    }
  }

  /** Without `only`, all of the character's services. Stopping what is off already is no error. */
  const stop = (account: number, key: string, only?: string | null) =>
    store.transaction(() => {
      for (const { kind, feature } of features) {
        if ((!only || kind === only) && feature.running(account).includes(key)) feature.stop(account, key)
      }
    })

  return new Hono<{ Variables: { account: number } }>()
    .use(loggedIn)
    .get('/active', (c) => {
      const account = c.get('account')
      return c.json({
        success: true,
        items: active(account),
        prices: dailyPrices,
        last_sweep: sweeps.last(account),
      })
    })
    .post('/stop', async (c) => {
      const body = await checkedBody(c, Stop)
      stop(c.get('account'), body.agent_id, body.service)
      return c.json({ success: true })
    })
    .post('/sweep', async (c) => {
      const { dry_run } = await checkedBody(c, Sweep)
      const account = c.get('account')
      // Taken before anything stops, since a stopped service drops out of `active` and the note
      // would have nothing to list.
      const closed = active(account).filter(({ exists }) => !exists)
      if (!dry_run) {
        // One transaction, so that the note and the stops it tells of are kept or undone together.
        store.transaction(() => {
          for (const { agent_id } of closed) stop(account, agent_id)
          sweeps.note(account, { closed, at: localTime(now()) })
        })
      }
      return c.json({ success: true, closed })
    })
}
