/*
 * Serves the route that asks a character for a greeting after a quiet time. The logged-in account
 * and the slug find the character, initiative decides whether a greeting is due and stores it, and
 * the response carries its text, time and places.
 */
import { Hono } from 'hono'
import * as v from 'valibot'
import { loggedIn } from '../../guards/authentication.ts'
import { checkedBody } from '../../guards/checkedBody.ts'
import { textUpTo } from '../../guards/schemas.ts'
import type { Service } from '../../service.ts'
import { characters } from '../../store/characters/characters.ts'
import { sharedMessages } from '../../store/chats/sharedMessages.ts'
import { initiative } from './initiative.ts'

/**
 * A malformed context counts as empty instead of failing the request.
 */
const Greeted = v.object({
  slug: textUpTo(200),
  context: v.fallback(v.array(v.object({ id: v.optional(v.number()) })), []),
  knowsIds: v.optional(v.boolean(), false),
})

/** What a character says when the user comes back after a quiet time. It stays in the conversation. */
export function greeting(service: Service) {
  const records = service.store.use(characters)
  const unprompted = initiative(service)
  const routes = new Hono<{ Variables: { account: number } }>()
  routes.post('/context-greeting', loggedIn, async (c) => {
    const body = await checkedBody(c, Greeted)
    const character = records.findCharacter(c.get('account'), body.slug)
    if (!character) return c.json({ success: false, error: '没有这个角色' }, 404)
    const said = await unprompted.greet(character)
    // Applies to an agent's greeting when the client neither sets the flag nor sends a context
    // entry with an id; an id of 0 counts as none.
    if (character.kind === 'agent' && !body.knowsIds && !body.context.some(({ id }) => id))
      service.store.use(sharedMessages).holdBack(character.id, said?.written ?? [])
    // Having no greeting is a normal outcome, for instance within six hours of the last message:
    // msg is then empty, and the undefined fields drop out of the JSON.
    return c.json({ msg: said?.text ?? '', ts: said?.ts, written: said?.written })
  })
  return routes
}
