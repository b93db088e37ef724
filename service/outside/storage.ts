import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { serveStatic } from '@hono/node-server/serve-static'
import { Hono } from 'hono'
import type { Service } from '../service.ts'

export const storageAddress = '/outside/storage'

/** Takes the place of the object storage while no other address is set: a folder among the service's files. */
export function storage({ store }: Service) {
  const root = join(store.files, 'storage')
  mkdirSync(root, { recursive: true })
  return new Hono().use(
    '*',
    serveStatic({
      root,
      rewriteRequestPath: (path) => path.slice(storageAddress.length),
      // What people upload never runs as a page of this service
      onFound: (_path, c) => c.header('content-security-policy', "sandbox; default-src 'none'"),
    }),
  )
}
