import type { Context } from 'hono'
import { createMiddleware } from 'hono/factory'
import type { Service } from '../service.ts'

/** "host:port" without its port; an IPv6 address keeps its brackets. */
const hostOf = (host: string) => host.replace(/:\d+$/, '').toLowerCase()
const isNumeric = (host: string) => /^(\d+\.){3}\d+$|^\[[\da-f:.]+\]$/.test(host)

/** Where people reach this service: every address that leaves the page begins with it. */
export const ownOrigin = (c: Context, { settings }: Service) =>
  settings.publicOrigin || new URL(c.req.url).origin

/** Behind a proxy the service itself speaks plain HTTP, but the page names its own origin with every write. */
export const cameOverHttps = (c: Context) => c.req.header('origin')?.startsWith('https://') ?? false

/**
 * Accepts requests only from this service's own pages. Against DNS rebinding, the host must be an IP address, localhost
 * or a configured name; the browser's headers tell which page sent the request.
 */
export function ownPages({ settings }: Service) {
  const { host: listening, publicOrigin } = settings
  const names = new Set(['localhost', listening.toLowerCase()])
  if (publicOrigin) names.add(new URL(publicOrigin).hostname)
  return createMiddleware(async (c, next) => {
    const host = c.req.header('host') ?? new URL(c.req.url).host
    const site = c.req.header('sec-fetch-site')
    const origin = c.req.header('origin')
    // A proxy may pass on the name that the browser asked for, or put its own in place
    const isOurs =
      (names.has(hostOf(host)) || isNumeric(hostOf(host))) &&
      (site === undefined || site === 'same-origin' || site === 'none') &&
      (origin === undefined || origin === publicOrigin || origin.replace(/^https?:\/\//, '') === host)
    if (!isOurs) return c.json({ success: false, error: '只接受本应用的请求' }, 403)
    await next()
  })
}
