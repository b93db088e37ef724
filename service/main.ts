import { fileURLToPath } from 'node:url'
import { serve } from '@hono/node-server'
import { createApp } from './app.ts'
import { writerNotice } from './engines/endpoints.ts'
import { loadEnvFile } from './envFile.ts'
import { openService } from './openService.ts'
import { installedPages, pages } from './pages.ts'
import { scheduler } from './scheduler.ts'
import { typedHost } from './typedHost.ts'

const service = openService(loadEnvFile(process.env))
const { settings } = service
const app = createApp(service)
app.route('/', installedPages(service))
app.route('/', pages(fileURLToPath(new URL('../client/', import.meta.url)), settings))

const stopJobs = scheduler(service).start()

const server = serve(
  { fetch: app.fetch, hostname: settings.host, port: settings.port },
  ({ address, port }) => {
    console.log(`ready http://${typedHost(address)}:${port}/`)
    if (settings.publicOrigin) console.log(`also at ${settings.publicOrigin}/`)
    console.log(writerNotice(settings.models.text))
  },
)
server.on('error', (failure) => {
  console.error(
    `The service can't listen on ${settings.host}:${settings.port}; $PORT names another:`,
    failure.message,
  )
  process.exit(1)
})

// The parent process may close our output pipes
for (const stream of [process.stdout, process.stderr]) stream.on('error', () => {})

for (const signal of ['SIGINT', 'SIGTERM'] as const) {
  process.once(signal, () => {
    stopJobs()
    server.close(() => {
      service.store.close()
      process.exit(0)
    })
    // Running requests get a moment to finish; open streams must not block the shutdown
    setTimeout(() => 'closeAllConnections' in server && server.closeAllConnections(), 3000).unref()
  })
}
