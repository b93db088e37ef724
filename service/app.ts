import { Hono } from 'hono'
import { version } from './families/version.ts'
import { type Asked, whoAsks } from './guards/whoAsks.ts'
import type { Service } from './service.ts'

export function createApp(service: Service) {
  const app = new Hono<Asked>()
  app.use('/api/*', whoAsks(service))

  app.route('/api/version', version(service))

  app.all('/api/*', (c) => c.json({ error: '没有这个接口' }, 404))
  return app
}
