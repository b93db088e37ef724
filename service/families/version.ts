/*
 * Answers the installed client's version, and takes the question as proof that this client starts,
 * which keeps it installed.
 */
import { Hono } from 'hono'
import { frontends } from '../frontends.ts'
import type { Service } from '../service.ts'

export function version(service: Service) {
  const installed = frontends(service)
  return new Hono().get('/', (c) => {
    installed.confirmStart() // Every client asks as it starts
    return c.json({ version: installed.version() })
  })
}
