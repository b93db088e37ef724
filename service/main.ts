import { fileURLToPath } from 'node:url'
import { serve } from '@hono/node-server'
import { serveStatic } from '@hono/node-server/serve-static'
import { createApp } from './app.ts'
import { openService } from './service.ts'

const service = openService(process.env)
const app = createApp(service)
app.use('*', serveStatic({ root: fileURLToPath(new URL('../client/', import.meta.url)) }))

const { host, port } = service.settings
const server = serve({ fetch: app.fetch, hostname: host, port }, (address) =>
  console.log(`ready http://${address.address}:${address.port}/`),
)

for (const signal of ['SIGINT', 'SIGTERM'] as const) {
  process.once(signal, () => {
    server.close(() => {
      service.store.close()
      process.exit(0)
    })
    if ('closeAllConnections' in server) server.closeAllConnections()
  })
}
