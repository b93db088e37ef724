import { Hono } from 'hono'
import * as v from 'valibot'
import { type Agent, agentOf } from '../../contract/characters/agent.ts'
import { loggedIn } from '../guards/authentication.ts'
import { checkedBody } from '../guards/checkedBody.ts'
import { Refusal } from '../guards/refusal.ts'
import { Changed, TextId } from '../guards/schemas.ts'
import { firstAgents } from '../seeds/agents.ts'
import type { Service } from '../service.ts'
import { endedCharacters } from '../store/archive/endedCharacters.ts'
import { type AgentRow, agents as records, savedAgent } from '../store/characters/agents.ts'
import { characters } from '../store/characters/characters.ts'
import { messages } from '../store/chats/messages.ts'
import { eraseCharacter } from './chat/characterErasure.ts'
import { refuseDeletedVoice } from './voice/deletedVoice.ts'

/** `changed` names the fields that the device has changed. Open pages of an earlier version send `only_changes` and these alone. */
const Saved = v.object({
  agent: v.looseObject({}),
  changed: Changed,
  only_changes: v.optional(v.boolean(), false),
})
const Deleted = v.object({ agentId: TextId })
const Asked = v.object({ ids: v.array(v.string()) })
const starterIds = new Set(firstAgents.map(({ id }) => id))

/** The characters that the user made. */
export function agents(service: Service) {
  const { store, now } = service
  const { rows, find, save, remove } = store.use(records)
  const routes = new Hono<{ Variables: { account: number } }>()
  routes.use('*', loggedIn)

  /** `unread` counts what the agent has sent by itself since its chat was last opened. */
  function listed(row: AgentRow): Agent {
    const unread = store.use(messages).countPushedAfter(row.id, row.read_until) || undefined
    return { ...savedAgent(row), unread }
  }

  // `only_starters`: the user has stored no agent yet, so a device may migrate those of an earlier version
  routes.get('/list', (c) => {
    const agents = rows(c.get('account')).map(listed)
    return c.json({ agents, only_starters: agents.every(({ id }) => starterIds.has(id)) })
  })

  routes.post('/save', async (c) => {
    const body = await checkedBody(c, Saved, { large: true })
    const agent = agentOf(body.agent)
    if (!agent || agent.id.length > 200) throw new Refusal(400, '参数错误')
    const changed = body.changed ?? (body.only_changes ? Object.keys(agent) : undefined)
    const stored = changed ? find(c.get('account'), agent.id) : agent
    // A change must not bring back an agent that was deleted on another device
    if (!stored) throw new Refusal(404, '没有找到这个角色')
    const changes: Partial<Agent> = Object.fromEntries(
      (changed ?? []).map((name) => [name, body.agent[name]]),
    )
    refuseDeletedVoice(service, changes.voice)
    save(c.get('account'), { ...stored, ...changes, id: agent.id, unread: undefined }, now())
    return c.json({ status: 'ok' })
  })

  routes.post('/delete', async (c) => {
    const body = await checkedBody(c, Deleted)
    const character = store.use(characters).findCharacter(c.get('account'), body.agentId)
    // Where a skill has the same key, only the agent's record goes
    if (character?.kind === 'agent' && character.key === body.agentId)
      await eraseCharacter(service, character, 'character')
    else remove(c.get('account'), body.agentId)
    return c.json({ status: 'ok' })
  })

  /**
   * A device asks about agents that it knows and can't find. What it holds of the `deleted` goes; of those that `ended`
   * with a reset it keeps the chats, but brings none of them back.
   */
  routes.post('/deleted', async (c) => {
    const { ids } = await checkedBody(c, Asked)
    const account = c.get('account')
    const endOf = (id: string) => store.use(endedCharacters).find(account, id)
    const ended = ids.filter((id) => !store.use(characters).findCharacter(account, id) && endOf(id))
    return c.json({ ended, deleted: ended.filter((id) => endOf(id)?.is_alone === 1) })
  })
  return routes
}
