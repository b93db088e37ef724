/*
 * Connects the HTTP routes of group chats with the functions that do the work. Each route runs the
 * login guard first, because the account in the context decides whose members are found; then the
 * input is checked against its schema and handed on. Replies go out as a stream, while the other
 * routes answer with JSON.
 */
import { type Context, Hono } from 'hono'
import { loggedIn } from '../../guards/authentication.ts'
import { checkedBody, checkedQuery } from '../../guards/checkedBody.ts'
import { Refusal } from '../../guards/refusal.ts'
import type { Service } from '../../service.ts'
import { characters } from '../../store/characters/characters.ts'
import { agentMemory } from '../privateChat/agentMemory.ts'
import { autonomousTalk } from './autonomousTalk.ts'
import { groupReplies } from './replies.ts'
import { AskedMember, MemoryRemovalRequest, ProactiveRequest, ReplyRequest } from './requests.ts'

/** Group chats: the members' answers, what they say unasked, and what they remember. */
export function groupChat(service: Service) {
  const reply = groupReplies(service)
  const speakUp = autonomousTalk(service)
  const memory = agentMemory(service)
  const records = service.store.use(characters)
  const routes = new Hono<{ Variables: { account: number } }>()

  // Must run after `loggedIn`, since it looks the member up under the context's account. An id
  // unknown to that account ends in a 404, for listing and clearing alike.
  function memberOf(c: Context) {
    const member = records.findCharacter(c.get('account'), checkedQuery(c, AskedMember).agentId)
    if (!member) throw new Refusal(404, '没有这个角色')
    return member
  }

  routes.post('/stream', loggedIn, async (c) =>
    reply(c, c.get('account'), await checkedBody(c, ReplyRequest, { large: true })),
  )
  routes.post('/proactive', loggedIn, async (c) => {
    const body = await checkedBody(c, ProactiveRequest, { large: true })
    // The request's own signal goes along, so that the writing can stop when the caller leaves.
    return c.json(await speakUp(c.get('account'), body, c.req.raw.signal))
  })

  routes.get('/agent_memory', loggedIn, (c) => c.json({ memories: memory.list(memberOf(c)) }))
  routes.delete('/agent_memory', loggedIn, (c) => {
    memory.clear(memberOf(c))
    return c.json({ success: true })
  })
  routes.post('/agent_memory/remove', loggedIn, async (c) => {
    const { agent_id, text, assistant_text } = await checkedBody(c, MemoryRemovalRequest)
    // A group keeps the ids of deleted agents, which have nothing left to forget
    const member = records.findCharacter(c.get('account'), agent_id)
    if (member) memory.remove(member, text, assistant_text)
    return c.json({ success: true })
  })

  return routes
}
