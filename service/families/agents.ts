import { Hono } from 'hono'
import * as v from 'valibot'
import { agentOf } from '../../contract/agent.ts'
import { loggedIn } from '../guards/authentication.ts'
import { checkedBody } from '../guards/checkedBody.ts'
import { Refusal } from '../guards/refusal.ts'
import { firstAgents } from '../seeds/agents.ts'
import type { Service } from '../service.ts'
import { agents as records } from '../store/characters/agents.ts'

const Saved = v.object({ agent: v.looseObject({}) })
const Deleted = v.object({ agentId: v.pipe(v.union([v.string(), v.number()]), v.transform(String)) })
const starterIds = new Set(firstAgents.map(({ id }) => id))

/** The characters that the user made. */
export function agents({ store, now }: Service) {
  const { list, save, remove } = store.use(records)
  const routes = new Hono<{ Variables: { account: number } }>()
  routes.use('*', loggedIn)

  // `only_starters`: the user has stored no agent here yet, so a device may bring those of an earlier version
  routes.get('/list', (c) => {
    const agents = list(c.get('account'))
    return c.json({ agents, only_starters: agents.every(({ id }) => starterIds.has(id)) })
  })

  routes.post('/save', async (c) => {
    const agent = agentOf((await checkedBody(c, Saved, { large: true })).agent)
    if (!agent || agent.id.length > 200) throw new Refusal(400, '参数错误')
    save(c.get('account'), agent, now())
    return c.json({ status: 'ok' })
  })

  routes.post('/delete', async (c) => {
    const body = await checkedBody(c, Deleted)
    remove(c.get('account'), body.agentId)
    return c.json({ status: 'ok' })
  })
  return routes
}
