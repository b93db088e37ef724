/*
 * Exercises the developer gate through requests to a test service. A login has to pass the gate
 * before the developer tools and the model settings answer it, and locking takes that away again.
 * The last test covers the password that is made up when none is configured.
 */
import { expect, test, vi } from 'vitest'
import { seedDeveloperPassword } from '../seeds/developer.ts'
import { appSettings } from '../store/accounts/appSettings.ts'
import { developerLogin, testService } from '../testService.ts'

const model = { id: 'm', model_id: 'a', base_url: 'https://model.example/v1', api_key: 'sk-1' }

test.each([
  ['/api/user/credits/topup', { amount: 10 }],
  ['/api/moments/debug-avatar', undefined],
  ['/api/settings', { models: [model] }],
  ['/api/settings/test', { base_url: '', model_id: '' }],
])('%s opens only for the login that passed the gate, until it locks again', async (path, body) => {
  const { browser, logIn } = testService()
  // Two logins, because passing the gate with one must leave it shut for the other.
  const [ask, other] = [browser(logIn()), browser(logIn())]
  // The password is right and the name is off by one trailing space, so the refusal shows that
  // names are compared exactly.
  const wrong = await ask('/api/developer/login', { ...developerLogin, account: 'developer ' })
  expect(wrong).toMatchObject({ status: 403, error: '账号或密码错误' })
  expect((await ask(path, body)).status).toBe(403)
  await ask('/api/developer/login', developerLogin)
  expect((await other(path, body)).status).toBe(403)
  expect((await ask(path, body)).status).toBe(200)
  await ask('/api/developer/lock', {})
  expect((await ask(path, body)).status).toBe(403)
})

test('other settings are written without the gate, and leave the models alone', async () => {
  const { browser, logIn, store } = testService()
  const login = logIn()
  const ask = browser(login)
  await ask('/api/developer/login', developerLogin)
  await ask('/api/settings', { models: [model] })
  await ask('/api/developer/lock', {})
  // The whole record is sent back as a client would do it, now with the gate locked. `status` is
  // the reply's HTTP status, which the helper mixes in, and not a setting.
  const { status: _status, ...record } = await ask('/api/settings')
  expect(await ask('/api/settings', { ...record, theme: 'dark' })).toMatchObject({ success: true })
  await ask('/api/settings', { theme: 'light' })
  expect(store.use(appSettings).read(login.account)).toMatchObject({ theme: 'light', models: [model] })
})

test('without a configured password, a random one is told once and no other opens the gate', async () => {
  const { service, browser, logIn } = testService({ DEVELOPER_PASSWORD: '' })
  const log = vi.spyOn(console, 'log').mockImplementation(() => {})
  seedDeveloperPassword(service)
  // The second call stands for a restart: it must neither print a password nor replace the one
  // already told.
  seedDeveloperPassword(service)
  expect(log).toHaveBeenCalledOnce()
  // The password is the last word of the logged line.
  const password = String(log.mock.calls[0]?.[0]).split(' ').at(-1)
  const ask = browser(logIn(5))
  expect((await ask('/api/developer/login', { account: 'developer', password: '' })).status).toBe(403)
  await ask('/api/developer/login', { account: 'developer', password })
  // The login began with 5 credits, so 1000 more make 1005.
  expect(await ask('/api/user/credits/topup', { amount: 1000 })).toMatchObject({ credits: 1005 })
})
