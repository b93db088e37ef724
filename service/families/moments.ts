import { Hono } from 'hono'
import { chatTsToMillis } from '../../contract/chat.ts'
import { loggedIn } from '../guards/authentication.ts'
import type { Service } from '../service.ts'
import { characters } from '../store/characters.ts'
import { momentNews } from '../store/momentNews.ts'

export function moments({ store }: Service) {
  const news = store.use(momentNews)
  const routes = new Hono<{ Variables: { account: number } }>()
  routes.use(loggedIn)

  /** `since` is a local time such as "2000-01-01 00:00:00". */
  routes.get('/unread', (c) => {
    const since = chatTsToMillis(c.req.query('since'))
    return c.json({ has_unread: news.isSince(c.get('account'), since) })
  })

  /** The user's characters; other screens turn ids into names with it. */
  routes.get('/agents', (c) => {
    const own = store.use(characters).list(c.get('account'))
    return c.json({ success: true, agents: own.map(({ key, name }) => ({ agent_id: key, name })) })
  })
  return routes
}
