import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { serveStatic } from '@hono/node-server/serve-static'
import { Hono } from 'hono'
import { officialSlug } from '../contract/characters/slugs.ts'
import { frontends } from './frontends.ts'
import type { Service } from './service.ts'
import type { ServiceSettings } from './settings.ts'

const originOf = (address: string) => (/^https?:/i.test(address) ? new URL(address).origin : '')

/** Pages run the scripts of this service only; the speech detector compiles its runtime in the page. */
function contentPolicy(settings: ServiceSettings) {
  const { cloudServiceBase, mediaStorageBase, weatherBase, geocodingBase, frontendManifestUrl } = settings
  const parties = [cloudServiceBase, mediaStorageBase, weatherBase, geocodingBase, frontendManifestUrl].map(
    originOf,
  )
  return [
    "default-src 'self'",
    "script-src 'self' 'wasm-unsafe-eval'",
    "style-src 'self' 'unsafe-inline'",
    "img-src 'self' http: https: data: blob:",
    "media-src 'self' http: https: data: blob:",
    `connect-src ${["'self'", 'data:', 'blob:', ...new Set(parties.filter(Boolean))].join(' ')}`,
    "frame-src 'self'",
    "frame-ancestors 'self'",
    "object-src 'none'",
    "base-uri 'self'",
    "form-action 'self'",
  ].join('; ')
}

const attribute = (text: string) => text.replace(/[&"<>]/g, (char) => `&#${char.charCodeAt(0)};`)

/** A page with the addresses of the outside parties filled in. */
export function withAddresses(page: string, settings: ServiceSettings) {
  const addresses: Record<string, string> = {
    'cloud-service-base': settings.cloudServiceBase,
    'media-storage-base': settings.mediaStorageBase,
    'stock-music-base': settings.stockMusicBase,
    'weather-base': settings.weatherBase,
    'geocoding-base': settings.geocodingBase,
  }
  return page.replace(/(<meta name="([\w-]+)" content=")[^"]*/g, (tag, start: string, name: string) =>
    Object.hasOwn(addresses, name) ? start + attribute(addresses[name] ?? '') : tag,
  )
}

/** The built client: its pages, and its files as they are. */
export function pages(folder: string, settings: ServiceSettings) {
  const policy = contentPolicy(settings)
  const routes = new Hono()
  routes.get('/:path{(?:[\\w-]+/)*[\\w-]*(?:\\.html)?}', async (c, next) => {
    const path = c.req.param('path')
    const file = path.endsWith('.html') ? path : join(path, 'index.html')
    const page = await readFile(join(folder, file), 'utf8').catch(() => undefined)
    if (page === undefined) return next()
    return c.html(withAddresses(page, settings), 200, {
      'content-security-policy': policy,
      'cache-control': 'no-cache',
    })
  })
  routes.use(
    '*',
    serveStatic({
      root: folder,
      onFound: (path, c) => {
        const isHashed = path.startsWith(join(folder, 'assets/'))
        c.header('cache-control', isHashed ? 'public, max-age=31536000, immutable' : 'public, max-age=3600')
      },
    }),
  )
  // A character without pictures and clips of its own for the first meeting borrows the official one's
  routes.get('/intro/:slug/:file{(?:voice/)?\\w+\\.(?:jpg|mp3)}', (c, next) => {
    const { slug, file } = c.req.param()
    return slug === officialSlug ? next() : c.redirect(`/intro/${officialSlug}/${file}`)
  })
  return routes
}

/** The client that an update has installed. What it lacks, and everything while there is none, is left to the next handler. */
export function installedPages(service: Service) {
  const installed = frontends(service)
  let served: { folder: string; routes: Hono } | undefined
  return new Hono().get('*', async (c, next) => {
    if (c.req.path === '/' || c.req.path === '/index.html') installed.beginStart()
    const folder = installed.folder()
    if (!folder) return next()
    if (served?.folder !== folder) served = { folder, routes: pages(folder, service.settings) }
    const response = await served.routes.fetch(c.req.raw, c.env)
    return response.status === 404 ? next() : response
  })
}
