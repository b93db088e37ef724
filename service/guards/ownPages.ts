import { createMiddleware } from 'hono/factory'
import type { Service } from '../service.ts'

/** "host:port" without its port; an IPv6 address keeps its brackets. */
const hostOf = (host: string) => host.replace(/:\d+$/, '').toLowerCase()
const isNumeric = (host: string) => /^(\d+\.){3}\d+$|^\[[\da-f:.]+\]$/.test(host)

/**
 * Only pages of this service may ask it. Any site could point a name of its own at this machine, so the host has to be
 * a plain address, localhost or the name in the settings; and a browser says which page a request comes from.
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
