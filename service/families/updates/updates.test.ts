/*
 * Exercises both update routes against a fake update server that replaces the global fetch.
 * publish builds a real zip with a matching digest and lets a case override single manifest
 * fields, while updating starts a service whose two manifest settings point at that server. Since
 * publish answers the manifest, a test can post it straight back as the offer that the client saw.
 */
import { createHash } from 'node:crypto'
import { readdir } from 'node:fs/promises'
import { join } from 'node:path'
import { strToU8, zipSync } from 'fflate'
import { afterEach, expect, test, vi } from 'vitest'
import { version } from '../../../package.json'
import { installedPages } from '../../pages.ts'
import { testService } from '../../testService.ts'

const MANIFEST = 'https://updates.example/manifest.json'
const PACKAGE = 'https://updates.example/client.zip'

// The fake fetch is global and would otherwise leak into the next test.
afterEach(() => vi.unstubAllGlobals())

function updating() {
  const { service, browser, logIn } = testService({
    APP_MANIFEST_URL: MANIFEST,
    FRONTEND_MANIFEST_URL: MANIFEST,
  })
  const pages = installedPages(service)
  // hostPage reads the page at the root as a browser would get it, which shows the client that is
  // really served.
  return { service, ask: browser(logIn()), hostPage: async () => (await pages.request('/')).text() }
}

/** Puts a package and its manifest on the update server; answers the manifest. */
function publish(files: Record<string, string>, changes: object = {}) {
  const zip = zipSync(Object.fromEntries(Object.entries(files).map(([name, text]) => [name, strToU8(text)])))
  const checksum = createHash('sha256').update(zip).digest('hex')
  // The changes are spread last, so a case can replace the version, the address or even the
  // correct digest.
  const manifest = { version: '99.0.0', download_url: PACKAGE, checksum, ...changes }
  // Every address but the manifest's gets the package, so a wrong address would be served if the
  // service asked for it. A refusal therefore comes from the service and not from a failed
  // download.
  vi.stubGlobal('fetch', async (address: string) =>
    address === MANIFEST ? Response.json(manifest) : new Response(zip),
  )
  return manifest
}

// An equal or lower version is no update, and an offer without https is reported as an error
// instead of an offer.
test.each([
  [{ force: true }, { has_update: true, version: '99.0.0', force: true, download_url: PACKAGE }],
  [{ version }, { has_update: false }],
  [{ version: '0.0.0' }, { has_update: false }],
  [
    { download_url: 'http://updates.example/app.apk' },
    { has_update: false, error: '更新地址必须使用 https' },
  ],
])('the check asks its own manifest, whatever address is posted: %o', async (changes, result) => {
  publish({}, changes)
  expect(await updating().ask('/api/app/check-update', { check_url: 'https://other.example' })).toMatchObject(
    result,
  )
})

test('only the application package that the manifest names is downloaded', async () => {
  publish({ 'app.txt': 'x' })
  const { service, ask } = updating()
  // Before the first download the folder does not exist, and the failed reading counts as empty.
  const stored = () => readdir(join(service.settings.dataFolder, 'updates')).catch(() => [])
  expect(await ask('/api/app/download-update', { url: 'https://other.example/x.apk' })).toMatchObject({
    status: 400,
  })
  expect(await stored()).toEqual([])
  expect(await ask('/api/app/download-update', { url: PACKAGE })).toMatchObject({ success: true })
  // The name app.apk alone also shows that no .part file was left behind.
  expect(await stored()).toEqual(['app.apk'])
})

const client = { 'index.html': 'new client' }

// Each case posts what its offer function returns. The wrong digest is 64 hex characters and
// equals the manifest's own, so it passes the comparison of offers and fails against the
// downloaded bytes.
test.each([
  [
    'another address than the manifest names',
    () => ({ ...publish(client), download_url: 'https://other.example/x.zip' }),
  ],
  ['a wrong digest', () => publish(client, { checksum: 'ab'.repeat(32) })],
  ['no digest', () => publish(client, { checksum: '' })],
  ['plain http', () => publish(client, { download_url: 'http://updates.example/client.zip' })],
  ['an entry outside its folder', () => publish({ ...client, '../../evil.js': 'x' })],
  ['one name for a file and a folder', () => publish({ ...client, a: 'x', 'a/b': 'x' })],
  ['no host page', () => publish({ 'a.js': 'x' })],
])('a package is refused with %s', async (_what, offer) => {
  const { ask } = updating()
  expect(await ask('/api/frontend/update', offer())).toMatchObject({
    success: false,
    error: expect.any(String),
  })
  // After the refusal the service still reports the version it came with.
  expect(await ask('/api/frontend/version')).toMatchObject({ version })
})

test('a client that started stays, and one that never starts gives way to it', async () => {
  const { service, ask, hostPage } = updating()
  // Only Date is faked; the real timers have to go on for the requests to finish.
  vi.useFakeTimers({ toFake: ['Date'] })
  const later = () => vi.setSystemTime(service.now() + 60_000)
  expect(await ask('/api/frontend/update', publish({ 'index.html': 'good' }))).toMatchObject({ status: 'ok' })
  expect(await hostPage()).toBe('good')
  // This request is the sign that the client has started, so it must come before the clock moves.
  await ask('/api/version')
  later()
  expect(await hostPage()).toBe('good')

  // No request for /api/version follows this time, so the new client counts as one that never
  // started.
  await ask('/api/frontend/update', publish({ 'index.html': 'broken' }, { version: '99.1.0' }))
  expect(await hostPage()).toBe('broken')
  later()
  // A minute later the last confirmed client is served again, and the reported version goes back
  // from 99.1.0 to 99.0.0.
  expect(await hostPage()).toBe('good')
  expect(await ask('/api/frontend/version')).toMatchObject({ version: '99.0.0' })
  vi.useRealTimers()
})
