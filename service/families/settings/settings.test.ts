/*
 * Calls the settings routes and compares their answers with what the store then holds. Keys may
 * leave only as a mark, which a later write resolves by model and address; outdated or malformed
 * records must change nothing. Trials run against a replaced `fetch`, which shows what key is sent
 * to which address. Model fields can be changed only after a developer login, which
 * `settingsOwner` does up front.
 */
import { expect, test, vi } from 'vitest'
import { defaultModelEntry } from '../../../contract/account/defaultModel.ts'
import { storedKeyMark } from '../../../contract/account/settings.ts'
import { appSettings } from '../../store/accounts/appSettings.ts'
import { developerLogin, testService } from '../../testService.ts'

const model = {
  id: 'm1',
  name: 'A',
  provider: 'custom',
  model_id: 'a-1',
  base_url: 'https://model.example/v1',
}

async function settingsOwner() {
  const made = testService()
  const login = made.logIn()
  await made.browser(login)('/api/developer/login', developerLogin)
  return {
    ...made,
    stored: () => made.store.use(appSettings).read(login.account),
    ask: made.browser(login),
  }
}

test('model keys stay in the service when the record travels to a page and back', async () => {
  const { ask, stored } = await settingsOwner()
  const vision_model = { model_id: 'v', api_key: 'sk-vision', base_url: 'https://see.example' }
  const wan_model = { enabled: true, model_id: 'w', api_key: 'sk-draw', base_url: 'https://draw.example' }
  await ask('/api/settings', {
    models: [{ ...model, api_key: 'sk-first' }],
    vision_model,
    wan_model,
    later: { kept: true },
  })

  // `ask` adds the status to the record; posted back, it would be stored like any other member the
  // schema doesn't know.
  const { status: _status, ...record } = await ask('/api/settings')
  expect(JSON.stringify(record)).not.toContain('sk-')
  const second = { ...model, id: 'm2', api_key: 'sk-second' }
  // m2 goes in ahead of m1, so the mark that m1 carries finds its key only if entries are matched
  // by id and not by position.
  await ask('/api/settings', {
    ...record,
    font_size: 18,
    models: [second, ...(record as { models: [] }).models],
  })
  expect(stored()).toEqual({
    models: [second, { ...model, api_key: 'sk-first' }],
    vision_model,
    wan_model,
    active_model_id: '',
    later: { kept: true },
    font_size: 18,
  })

  // An empty key isn't the mark, so it replaces the stored one. This is how a key is removed.
  await ask('/api/settings', { ...record, models: [{ ...model, api_key: '' }] })
  expect(stored().models?.[0]?.api_key).toBe('')
})

test('a write on an outdated record is refused', async () => {
  const { ask, store, logIn } = testService()
  const { account, headers } = logIn()
  const read = await ask('/api/settings', { headers })
  const version = read.headers.get('settings-version') ?? ''
  async function write(record: object) {
    const init = { method: 'POST', body: JSON.stringify(record) }
    return (await ask('/api/settings', { ...init, headers: { ...headers, 'settings-version': version } }))
      .status
  }
  // Both writes carry the version read before them. The first changes the record and with it the
  // version, which makes the second outdated.
  expect([await write({ theme: 'dark' }), await write({ theme: 'light' })]).toEqual([200, 412])
  expect(store.use(appSettings).read(account).theme).toBe('dark')
})

test('a stored key does not follow its model to another address', async () => {
  const { ask, stored } = await settingsOwner()
  const record = (entry: object) => ({ models: [entry], vision_model: entry, wan_model: entry })
  await ask('/api/settings', record({ ...model, api_key: 'sk-first' }))
  // The id is the same and the key is the mark, but the address is new, so an empty key is stored.
  await ask(
    '/api/settings',
    record({ ...model, api_key: storedKeyMark, base_url: 'https://other.example/v1' }),
  )
  expect(JSON.stringify(stored())).not.toContain('sk-first')
})

// Each row wraps one body, so the first one posts an empty array.
test.each([[[]], ['text'], [{ success: false, error: '请先登录' }], [{ models: 'none' }]])(
  'what is no settings record changes nothing: %o',
  async (body) => {
    const { ask, stored } = await settingsOwner()
    await ask('/api/settings', { theme: 'dark' })
    expect(await ask('/api/settings', body)).toMatchObject({ status: 400, success: false })
    // `theme` is left from the valid write; the empty `models` and `active_model_id` were in
    // neither request and come from the store.
    expect(stored()).toEqual({ theme: 'dark', models: [], active_model_id: '' })
  },
)

test('a trial uses the stored key for its own address and for no other', async () => {
  const { ask } = await settingsOwner()
  await ask('/api/settings', { models: [{ ...model, api_key: 'sk-first' }] })
  const called = vi.fn<typeof fetch>(async () =>
    Response.json({ choices: [{ message: { content: '你好' } }] }),
  )
  vi.stubGlobal('fetch', called)
  const trial = { base_url: model.base_url, model_id: 'a-1', api_key: storedKeyMark }
  const result = await ask('/api/settings/test', trial)
  // No key is stored for this address, so the trial goes out without an authorization header.
  await ask('/api/settings/test', { ...trial, base_url: 'https://other.example/v1' })
  // Undone before the checks, so that a failing one can't leave the stub in place for later tests.
  vi.unstubAllGlobals()

  expect(result).toMatchObject({ success: true, model: 'a-1', latency_ms: expect.any(Number) })
  const sent = called.mock.calls.map(([address, init]) => [
    address,
    new Headers(init?.headers).get('authorization'),
  ])
  expect(sent).toEqual([
    ['https://model.example/v1/chat/completions', 'Bearer sk-first'],
    ['https://other.example/v1/chat/completions', null],
  ])
})

test('a refused trial tells the reason, and the diagnostics keep it', async () => {
  const { ask } = await settingsOwner()
  vi.stubGlobal('fetch', async () => new Response('', { status: 401 }))
  const trial = { base_url: model.base_url, model_id: 'a-1', api_key: 'sk-wrong' }
  const { success, error } = await ask('/api/settings/test', trial)
  vi.unstubAllGlobals()
  expect([success, error]).toEqual([false, expect.stringContaining('密钥')])
  expect((await ask('/api/diagnostics/llm-metrics?last=20')).text).toContain(error)
})

test('the default model is on offer from the start, and answers only once it has a key', async () => {
  const { browser, logIn, store } = testService()
  const login = logIn()
  const ask = browser(login)
  const records = store.use(appSettings)
  const { models } = await ask('/api/settings')
  expect(models).toEqual([defaultModelEntry])

  // The offered list posted back as it came is no change of the model fields, so it passes without
  // the developer login and isn't stored.
  expect(await ask('/api/settings', { models, theme: 'dark' })).toMatchObject({ success: true })
  expect(records.read(login.account).models).toEqual([])

  await ask('/api/developer/login', developerLogin)
  await ask('/api/settings', { models: [defaultModelEntry, model] })
  // The default entry comes first but is passed over until it has a key. `model` has none either
  // and is chosen all the same.
  expect(records.activeModel(login.account)?.id).toBe(model.id)
  await ask('/api/settings', { models: [{ ...defaultModelEntry, api_key: 'sk-own' }, model] })
  expect(records.activeModel(login.account)?.id).toBe(defaultModelEntry.id)
})
