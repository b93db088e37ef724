import { Hono } from 'hono'
import * as v from 'valibot'
import { agentOf } from '../../contract/agent.ts'
import { loggedIn } from '../guards/authentication.ts'
import { checkedBody } from '../guards/checkedBody.ts'
import { Refusal } from '../guards/refusal.ts'
import type { Service } from '../service.ts'
import { agents as records } from '../store/agents.ts'
import { characterData } from '../store/characterData.ts'
import { skills } from '../store/skills.ts'

const Saved = v.object({ agent: v.looseObject({}) })
const Deleted = v.object({ agentId: v.pipe(v.union([v.string(), v.number()]), v.transform(String)) })

/** The characters that the user made. */
export function agents({ store }: Service) {
  const { list, save, remove } = store.use(records)
  const routes = new Hono<{ Variables: { account: number } }>()
  routes.use('*', loggedIn)

  routes.get('/list', (c) => c.json({ agents: list(c.get('account')) }))

  routes.post('/save', async (c) => {
    const agent = agentOf((await checkedBody(c, Saved, { large: true })).agent)
    if (!agent || agent.id.length > 200) throw new Refusal(400, '参数错误')
    save(c.get('account'), agent)
    return c.json({ status: 'ok' })
  })

  routes.post('/delete', async (c) => {
    const body = await checkedBody(c, Deleted)
    const account = c.get('account')
    store.transaction(() => {
      remove(account, body.agentId)
      // Old lists hold skill characters, too; those keep what belongs to them
      if (!store.use(skills).find(account, body.agentId))
        store.use(characterData).remove(account, body.agentId)
    })
    return c.json({ status: 'ok' })
  })
  return routes
}
