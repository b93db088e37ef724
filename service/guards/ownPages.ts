import { createMiddleware } from 'hono/factory'
import type { Service } from '../service.ts'

/** "host:port" without its port; an IPv6 address keeps its brackets. */
const hostOf = (host: string) => host.replace(/:\d+$/, '').toLowerCase()
const isNumeric = (host: string) => /^(\d+\.){3}\d+$|^\[[\da-f:.]+\]$/.test(host)

/**
 * Accepts requests only from this service's own pages. Against DNS rebinding, the host must be an IP address, localhost
 * or the configured name; the browser's headers tell which page sent the request.
 */
export function ownPages({ settings }: Service) {
  const names = new Set(['localhost', settings.host.toLowerCase()])
  return createMiddleware(async (c, next) => {
    const host = c.req.header('host') ?? new URL(c.req.url).host
    const site = c.req.header('sec-fetch-site')
    const origin = c.req.header('origin')
    const isOurs =
      (names.has(hostOf(host)) || isNumeric(hostOf(host))) &&
      (site === undefined || site === 'same-origin' || site === 'none') &&
      (origin === undefined || origin.replace(/^https?:\/\//, '') === host)
    if (!isOurs) return c.json({ success: false, error: '只接受本应用的请求' }, 403)
    await next()
  })
}
