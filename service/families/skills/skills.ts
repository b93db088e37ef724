import { Hono } from 'hono'
import { loggedIn } from '../../guards/whoAsks.ts'
import type { Service } from '../../service.ts'
import { skills as skillRecords } from '../../store/skills.ts'
import { listedSkill } from './skillRecord.ts'

export function skills({ store }: Service) {
  const records = store.use(skillRecords)
  const routes = new Hono<{ Variables: { account: number } }>()
  routes.use(loggedIn)
  routes.get('/', (c) => c.json(records.list(c.get('account')).map(listedSkill)))
  return routes
}
