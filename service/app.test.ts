import * as v from 'valibot'
import { beforeEach, expect, test, vi } from 'vitest'
import { createApp } from './app.ts'
import { testService } from './testService.ts'

/** The routes that answer without a login. Every other route of the app must refuse with 401. */
const publicRoutes = [
  'GET /api/health',
  'GET /api/version',
  'GET /api/server/status',
  'GET /outside/messenger/:secret',
  'GET /outside/messenger/:secret/version',
  'GET /outside/messenger/:secret/sound/:id',
  'POST /outside/messenger/:secret/confirm',
  'POST /outside/messenger/:secret/number',
  'POST /outside/messenger/:secret/send',
  'POST /outside/messenger/:secret/logout',
  'GET /outside/pay/:order',
  'PUT /outside/storage/*',
  'POST /outside/pay/:order/pay',
  'POST /outside/pay/:order/cancel',
  'GET /api/server/chatcard-status',
  'GET /api/server/theme/sun-times',
  'POST /api/server/login',
  'POST /api/server/login-by-email',
  'POST /api/server/logout',
  'POST /api/server/phone-auth-login',
  'POST /api/server/phone-login',
  'POST /api/server/register',
  'POST /api/server/reset-password',
  'POST /api/server/send-code',
  'POST /api/server/send-email-code',
  'POST /api/server/set-password',
  'POST /api/user/switch-account',
  'POST /api/agent/life/light-tick',
  'GET /api/market/stickers/download/:pack/:sticker',
  'GET /outside/cloud/api/activities/announce-latest',
  'GET /outside/cloud/api/activities/cover/:name{[\\w-]+\\.\\w+}',
  'PUT /outside/cloud/api/activities/upload/:key',
  'POST /outside/cloud/api/activities/chat-report',
]

// Still the real library: the spy only shows which schema a route checks with, and so which fields it reads
vi.mock('valibot', async (original) => {
  const real = await original<typeof v>()
  return { ...real, safeParse: vi.fn<typeof v.safeParse>(real.safeParse) }
})

beforeEach(() => {
  vi.spyOn(console, 'log').mockImplementation(() => {})
  vi.stubGlobal('fetch', () => Promise.reject(new TypeError('fetch failed')))
  return () => vi.unstubAllGlobals()
})

/** Every route by its name, "POST /api/chat/:slug/send". Middleware is registered for all methods. */
function routesOf({ service }: ReturnType<typeof testService>) {
  const routes = createApp(service).routes.filter(({ method }) => method !== 'ALL')
  return new Map(routes.map(({ method, path }) => [`${method} ${path}`, { method, path }]))
}

const slug = 'walker'
/** Values for path parameters; one with a pattern gets the first that fits. */
const parameters = [slug, '1', 's01', `${slug}.png`]

const filled = (path: string, trick?: string) =>
  path.replace(/:\w+(?:\{(.*?)\}(?=\/|$))?\??|\*/g, (_parameter, pattern = '.+') => {
    return trick ?? parameters.find((value) => new RegExp(`^(?:${pattern})$`).test(value)) ?? slug
  })

const pathTricks = ['..%2F..%2Fetc%2Fpasswd', '%00', '%E0%A4%A', '__proto__', '1.5', 'x'.repeat(3000)]
const queryTricks = ['1.5', '-1', '1e999', '../%00', '__proto__']
const usualQueries = ['limit', 'last', 'page', 'offset', 'before', 'since', 'id', 'slug', 'q']
const brokenBodies = ['', '{', 'null', '[]', '"text"']
/** The last one throws when it is converted to a string. */
const wrongValues = [null, -1.5, '../\0', [null], { toString: 1 }]

/** As much of a valibot schema as is needed to make up a value for it. */
interface Schema {
  kind: string
  type: string
  pipe?: Schema[]
  entries?: Record<string, Schema>
  wrapped?: Schema
  item?: Schema
  options?: unknown[]
  literal?: unknown
}

/** The schema that says most about the value: in a pipe, the last one. */
const innermost = (schema: Schema): Schema => {
  const inner = schema.pipe?.findLast(({ kind }) => kind === 'schema') ?? schema.wrapped
  return inner ? innermost(inner) : schema
}

/** A value of the right types, so that one wrong field is all that stands between a request and the route's work. */
function sampleOf(outer: Schema): unknown {
  const { type, entries, item, options, literal } = innermost(outer)
  if (entries)
    return Object.fromEntries(Object.entries(entries).map(([name, field]) => [name, sampleOf(field)]))
  if (item) return [sampleOf(item)]
  if (type === 'picklist') return options?.[0]
  if (options) return sampleOf(options[0] as Schema)
  return literal ?? { number: 1, boolean: true, record: {} }[type] ?? slug
}

/** Bodies with one wrong field each, the optional fields left out; a nested record also gets a field nobody expects. */
function wrongBodies(schema: Schema) {
  const fields = Object.entries(innermost(schema).entries ?? {})
  const needed = fields.filter(([, field]) => !v.is(field as unknown as v.GenericSchema, undefined))
  const sound = Object.fromEntries(needed.map(([name, field]) => [name, sampleOf(field)]))
  return fields.flatMap(([name, field]) => {
    const nested = innermost(field).entries && { ...(sampleOf(field) as object), extra: { toString: 1 } }
    return [...wrongValues, ...(nested ? [nested] : [])].map((value) =>
      JSON.stringify({ ...sound, [name]: value }),
    )
  })
}

test('every route asks for a login, unless it is listed as public', async () => {
  const made = testService()
  const open: string[] = []
  for (const [name, { method, path }] of routesOf(made)) {
    const response = await made.ask(filled(path), { method, body: method === 'GET' ? undefined : '{}' })
    // The login answers a wrong password with 401, too
    if (response.status !== 401 || !/请先登录/.test(await response.text())) open.push(name)
  }
  expect(open.sort()).toEqual(publicRoutes.toSorted())
})

test('no route fails over wrong types, null or path tricks, and each refusal says why', async () => {
  const made = testService()
  const faults: string[] = []
  // The walk needs thousands of writes, and none of them has to survive a power cut
  made.store.db.exec('pragma synchronous = off')

  async function accountWithCharacter() {
    const { headers } = made.logIn()
    await made.ask('/api/skills', { method: 'POST', headers, body: JSON.stringify({ slug, name: '小路' }) })
    return headers
  }
  let headers = await accountWithCharacter()

  for (const { method, path } of routesOf(made).values()) {
    /** Notes a fault, and gives the schemas with which the route checked the request. */
    const send = async (address: string, body = method === 'GET' ? undefined : '{}') => {
      vi.mocked(v.safeParse).mockClear()
      const response = await made.ask(address, { method, headers, body })
      const schemas = vi.mocked(v.safeParse).mock.calls.map(([schema]) => schema as Schema)
      const isFine = response.status < 400
      const refusal = isFine ? undefined : await response.text()
      if (isFine) await response.body?.cancel()
      // A fresh account after each write: otherwise a logout or "exists already" would answer before the next body is
      // read
      if (isFine && method !== 'GET') headers = await accountWithCharacter()
      if (response.status === 500 || (refusal !== undefined && !/"(error|message|msg)":"[^"]/.test(refusal)))
        faults.push(`${method} ${address.slice(0, 200)} ${body ?? ''}: ${response.status} ${refusal}`)
      return schemas
    }

    const address = filled(path)
    const schemas = await send(address)

    if (method === 'GET') {
      const names = [
        ...usualQueries,
        ...schemas.flatMap((schema) => Object.keys(innermost(schema).entries ?? {})),
      ]
      for (const trick of queryTricks)
        await send(`${address}?${names.map((name) => `${name}=${trick}`).join('&')}`)
    } else {
      for (const body of [...brokenBodies, ...schemas.flatMap(wrongBodies)]) await send(address, body)
    }
    if (address !== path) for (const trick of pathTricks) await send(filled(path, trick))
  }
  expect(faults).toEqual([])
}, 180_000)
