/*
 * Covers the routes about the user's own account: profile, avatar, balance, the list of models,
 * and what a client without a login may ask. Two logins in one service show that the data of one
 * account does not reach the other.
 */
import { expect, test } from 'vitest'
import { credits } from '../../store/money/credits.ts'
import { developerLogin, testService } from '../../testService.ts'

/**
 * These eleven bytes are enough for the upload to be accepted as image/png.
 */
const png = new Uint8Array([0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a, 1, 2, 3])

test('a profile keeps what a change leaves out and is nobody else’s', async () => {
  const { browser, logIn } = testService()
  const [mine, other] = [browser(logIn()), browser(logIn())]
  const put = (body: object) => mine('/api/user/profile', body, { method: 'PUT' })
  await put({ name: '小雨', gender: '女', age: '26', birthday: '2000-02-29' })
  // From pages that were opened before
  const outdated = { nickname: '雨', bio: '下雨就想你', age: '', birthday: '', changed: ['nickname', 'bio'] }
  // `changed` names the nickname and the bio, so the empty age and birthday sent along must not
  // erase the stored ones.
  await mine('/api/server/profile', outdated)
  // Here just the gender counts: the old name and the empty bio are ignored, which is why the name
  // stays 雨 below.
  await put({ name: '小雨', bio: '', gender: '男', changed: ['gender'] })
  expect(await put({ birthday: 'soon' })).toMatchObject({ status: 400 })

  const profile = { gender: '男', bio: '下雨就想你', age: 26, birthday: '2000-02-29' }
  expect(await mine('/api/user/profile')).toMatchObject({ name: '雨', ...profile })
  expect(await mine('/api/server/profile')).toMatchObject({ profile: { nickname: '雨', ...profile } })
  expect(await other('/api/user/profile')).toMatchObject({ name: '', bio: '', age: null })
})

test('an avatar has to be a picture, and only its owner gets it', async () => {
  const { ask, logIn } = testService()
  const [mine, other] = [logIn(), logIn()]
  const upload = (content: string | Uint8Array<ArrayBuffer>) => {
    const body = new FormData()
    // Every upload claims to be image/png, so the refusal of the SVG text can only come from its
    // content.
    body.append('file', new File([content], 'avatar.png', { type: 'image/png' }))
    return ask('/api/user/avatar', { method: 'POST', headers: mine.headers, body })
  }
  expect((await upload('<svg onload="alert(1)"/>')).status).toBe(400)
  // The refused upload has stored nothing, so the owner still has no avatar.
  expect((await ask('/api/user/avatar', mine)).status).toBe(404)
  expect((await upload(png)).status).toBe(200)

  const shown = await ask('/api/user/avatar', mine)
  expect(shown.headers.get('content-type')).toBe('image/png')
  expect(new Uint8Array(await shown.arrayBuffer())).toEqual(png)
  // Another account gets 404, the same answer as for a picture that doesn't exist; without a login
  // it is 401.
  expect((await ask('/api/user/avatar', other)).status).toBe(404)
  expect((await ask('/api/user/avatar')).status).toBe(401)
})

test('the balance tells what came in and what today has changed', async () => {
  const { browser, logIn, store } = testService()
  const login = logIn(0)
  // Time 0 lies long before today, so the gift counts towards `topup` but not towards `daily`.
  store.use(credits).give(login.account, 100, { category: 'other', note: '礼包' }, 0)
  store.use(credits).charge(login.account, 0.3, { category: 'chat', note: '聊天' }, Date.now())
  // 100 - 0.3 leaves 99.7, and today's change is the charge alone, -0.3.
  expect(await browser(login)('/api/user/credits')).toMatchObject({ credits: 99.7, topup: 100, daily: -0.3 })
})

test('models are listed without their keys and addresses', async () => {
  const { browser, logIn } = testService()
  const ask = browser(logIn())
  const model = {
    id: 'm',
    name: 'A',
    provider: 'custom',
    model_id: 'a',
    api_key: 'sk-1',
    base_url: 'https://a',
  }
  await ask('/api/developer/login', developerLogin)
  await ask('/api/settings', { models: [model], active_model_id: 'm' })
  // toEqual compares the whole reply, so an api_key or base_url that slipped through would fail
  // here.
  expect(await ask('/api/user/models')).toEqual({
    status: 200,
    models: [{ id: 'm', name: 'A', provider: 'custom', model_id: 'a' }],
    active_id: 'm',
  })
})

test('before anybody has logged in the client may ask for cards, sun times and its own account', async () => {
  const { browser } = testService()
  const ask = browser()
  expect(await ask('/api/server/chatcard-status')).toMatchObject({ status: 200, active: false })
  expect(await ask('/api/server/theme/sun-times')).toMatchObject({ status: 200, code: 0 })
  // This route answers anybody, and tells that there is no login instead of refusing.
  expect(await ask('/api/user/switch-account', { username: '' })).toMatchObject({ logged_in: false })
  for (const path of [
    'user/credits',
    'user/profile',
    'settings',
    'agent/profile/list',
    'diagnostics/errors',
  ]) {
    // Whatever belongs to an account has to answer 401 before it reads anything.
    expect(await ask(`/api/${path}`)).toMatchObject({ status: 401 })
  }
})
