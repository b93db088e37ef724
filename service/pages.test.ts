/*
 * Builds a small client in a temporary folder and sends requests straight to the app that pages()
 * makes of it, without opening a port. Each test calls builtClient with its own environment, which
 * settingsFrom turns into settings, and then checks the status, headers and text of the answers.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { pages } from './pages.ts'
import { settingsFrom } from './settings.ts'

function builtClient(environment: NodeJS.ProcessEnv) {
  const folder = mkdtempSync(join(tmpdir(), 'client-'))
  // Registered before the files are written, so the folder goes even if a later step throws.
  onTestFinished(() => rmSync(folder, { recursive: true }))
  for (const name of ['assets', 'games']) mkdirSync(join(folder, name))
  // withAddresses knows the first name and must fill it in; it doesn't know the second, which must
  // stay as it is.
  const page =
    '<meta name="cloud-service-base" content="/outside/cloud" /><meta name="other" content="kept" />'
  for (const name of ['index.html', 'games/snake.html']) writeFileSync(join(folder, name), page)
  for (const name of ['assets/a1b2.js', 'sound.mp3', 'detector.wasm'])
    writeFileSync(join(folder, name), '0123')
  const app = pages(folder, settingsFrom(environment))
  return async (path: string, headers = {}) => app.request(path, { headers })
}

test('pages learn the addresses of the parties outside and may reach these only', async () => {
  // The quote and the tag in this address would break out of the content attribute if they were
  // written unescaped.
  const get = builtClient({ CLOUD_SERVICE_BASE: 'https://cloud.example/v1/?a="><script>' })
  for (const path of ['/', '/index.html', '/games/snake.html']) {
    const response = await get(path)
    expect(response.headers.get('cache-control')).toBe('no-cache')
    const policy = response.headers.get('content-security-policy') ?? ''
    expect(policy).toContain("script-src 'self' 'wasm-unsafe-eval';")
    // The policy names the origin only, without path or query. The optional group lets other
    // settings add origins of their own.
    expect(policy).toMatch(/connect-src 'self' data: blob: https:\/\/cloud\.example( https:\/\/[\w.-]+)*;/)
    const page = await response.text()
    expect(page).toContain('content="https://cloud.example/v1/')
    expect(page).toContain('content="kept"')
    expect(page).not.toContain('<script>')
  }
})

test.each([
  ['/assets/a1b2.js', 'text/javascript', 'immutable'],
  ['/sound.mp3', 'audio/mpeg', 'max-age=3600'],
  ['/detector.wasm', 'application/wasm', 'max-age=3600'],
])('%s is sent as %s', async (path, type, caching) => {
  const response = await builtClient({})(path)
  expect(response.headers.get('content-type')).toContain(type)
  expect(response.headers.get('cache-control')).toContain(caching)
})

test('sound can be asked for in parts', async () => {
  // Both ends of a byte range count, so 1-2 of "0123" is "12".
  const response = await builtClient({})('/sound.mp3', { range: 'bytes=1-2' })
  expect([response.status, await response.text()]).toEqual([206, '12'])
})

test("a character's first meeting borrows the official pictures and clips", async () => {
  // The folder has no intro files, so these requests fall through the static files to the
  // redirect.
  const get = builtClient({})
  for (const file of ['F_rain_inside.jpg', 'voice/11.mp3']) {
    expect((await get(`/intro/%E6%9E%97/${file}`)).headers.get('location')).toBe(`/intro/zoririduv/${file}`)
  }
  // The official character has nobody to borrow from; a redirect here would lead back to itself.
  expect((await get('/intro/zoririduv/gone.jpg')).status).toBe(404)
})
