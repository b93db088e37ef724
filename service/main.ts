/*
 * Runs the service as a process: the environment's settings open it, the app and its pages are
 * built on it, its jobs start, and then the HTTP server listens. The app, the jobs and the
 * server's settings rest on one `service`, so it is opened first, and its store is closed only
 * after the server has shut.
 */
import { fileURLToPath } from 'node:url'
import { setFlagsFromString } from 'node:v8'
import { serve } from '@hono/node-server'
import { createApp } from './app.ts'
import { writerNotice } from './engines/endpoints.ts'
import { loadEnvFile } from './envFile.ts'
import { openService } from './openService.ts'
import { installedPages, pages } from './pages.ts'
import { scheduler } from './scheduler.ts'
import { typedHost } from './typedHost.ts'
import { startOrExplain } from './wrongSetting.ts'

// By default the heap grows to four times its content before it is cleared: one large import would fill the memory
setFlagsFromString('--heap-growing-percent=40')

const service = startOrExplain(() => openService(loadEnvFile(process.env)))
const { settings } = service
const app = startOrExplain(() => createApp(service))
app.route('/', installedPages(service))
// Hono tries routes in the order they were added, so the app's own paths and the installed pages
// go before these.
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
// A failed listen arrives as an event, after `serve` has returned, so a try around that call
// wouldn't catch it.
server.on('error', ({ code, message }: NodeJS.ErrnoException) => {
  const { host, port } = settings
  const mends: Record<string, string> = {
    EADDRINUSE: `Port ${port} is in use: end the program that uses it, or set PORT to another.`,
    EACCES: `Port ${port} is reserved: set PORT to one from 1024 on.`,
    EADDRNOTAVAIL: `HOST must be an address of this machine, and ${host} isn't.`,
    ENOTFOUND: `HOST must be an address of this machine, and ${host} isn't.`,
  }
  console.error(mends[code ?? ''] ?? `The service can't listen at HOST=${host}, PORT=${port}: ${message}`)
  process.exit(1)
})

// The parent process may close our output pipes
for (const stream of [process.stdout, process.stderr]) stream.on('error', () => {})

for (const signal of ['SIGINT', 'SIGTERM'] as const) {
  // With `once`, a second signal of the same kind meets no handler of ours, and the platform's
  // default ends the process without waiting.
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
