/*
 * Checks that the client's addresses and the service's routes fit together without sending a
 * request. One test holds the address reader to a small invented client; the other runs it over
 * the real sources and compares what it finds with the routes that the app has registered.
 * `reaches` does the comparing piece by piece, and leans towards a match wherever the reader
 * couldn't tell a value.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { createApp } from '../../service/app.ts'
import { testService } from '../../service/testService.ts'
import { type Address, addressesIn, SEGMENT, UNKNOWN } from './clientAddresses.ts'

/** Whether the address, whose unknown pieces may be anything, can reach the route. */
function reaches({ path, method }: Address, route: { path: string; method: string }) {
  // An address with no method named beside it may match a route of any method.
  if (method && method !== route.method) return false
  const [address = ''] = path.split('?')
  // An address that doesn't begin with its own slash stands behind the cloud service's
  const asked = address.replace(/^.+?(?=\/api\/)/, '/outside/cloud').split('/')
  const served = route.path.split('/')
  // What a helper is handed at its end may be any number of segments, or none
  const isOpen = /(\/|…)$/.test(address)
  // `/api/diary…` has three pieces and is open, so `/api/diary` and `/api/diary/:id/lock` both
  // remain candidates; a closed address needs exactly as many pieces as the route.
  if (isOpen ? served.length < asked.length : served.length !== asked.length) return false
  return asked.every((segment, place) => {
    const own = served[place] ?? ''
    const [known = ''] = segment.split(UNKNOWN)
    // A piece cut short by `…`, or the last one of an open address, is compared as a beginning
    // only.
    const isWhole = known === segment && !(isOpen && place === asked.length - 1)
    // `:kind{day|week}` gives the choices day and week, while a plain `:id` gives none and takes
    // any piece.
    const choices = /^:\w+\{([\w|-]+)\}$/.exec(own)?.[1]?.split('|')
    if (own.startsWith(':') && !choices) return true
    if (segment.startsWith(SEGMENT)) return own.startsWith(':')
    return (choices ?? [own]).some((choice) => (isWhole ? choice === known : choice.startsWith(known)))
  })
}

test('addresses are followed through constants, helpers and imports', () => {
  const found = addressesIn(
    new Map([
      [
        'a/paths.ts',
        "const base = '/api/diary'\nexport const pathOf = (id, rest = '') => base + '/' + id + rest",
      ],
      [
        'a/Page.vue',
        `<script setup>import { pathOf } from './paths.ts'
        function post(step) { return fetch('/api/letters/' + step, { method: 'POST' }) }
        post('open'); const client = { lock: (id) => ['PUT', pathOf(id, '/lock')] }</script>`,
      ],
    ]),
  )
  expect(found).toContainEqual({ file: 'a/Page.vue', method: 'POST', path: '/api/letters/open' })
  // `id` is a parameter without a known value, hence the `…`; '/lock' replaces the default of
  // `rest`.
  expect(found).toContainEqual({ file: 'a/Page.vue', method: 'PUT', path: '/api/diary/…/lock', row: 'lock' })
})

test('every path that the client calls is served', () => {
  const files = readdirSync('client', { recursive: true, encoding: 'utf8' })
    .map((path) => `client/${path.replaceAll('\\', '/')}`)
    .filter((file) => /\.(ts|vue)$/.test(file) && !/\.test\.ts$|\/testing\//.test(file))
  const sources = new Map(files.map((file) => [file, readFileSync(file, 'utf8')]))
  const routes = createApp(testService().service).routes.filter(({ method }) => method !== 'ALL')
  // The shell's table also describes requests that no screen makes
  const used = new Set([...sources.values()].join().match(/(?<=apiClient\s{0,20}\.)\w+/g))

  const called = addressesIn(sources).filter(
    ({ file, path, row = '' }) =>
      !path.startsWith('https:') && (file !== 'client/shell/requests/apiClient.ts' || used.has(row)),
  )
  const unserved = called.filter((address) => !routes.some((route) => reaches(address, route)))
  // Without any addresses the next check would pass while comparing nothing.
  expect(called).not.toEqual([])
  expect([...new Set(unserved.map(({ file, method = '', path }) => `${file}: ${method} ${path}`))]).toEqual(
    [],
  )
}, 60_000)
