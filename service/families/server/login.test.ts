/*
 * Drives the account routes through HTTP-like calls, with a new service and a seeded first user
 * for each test. Clients made by browser() keep their own login cookie, so two of them can play
 * owner and stranger. Codes are read from the outbox file that the service writes, and expiry and
 * waiting times are tested by moving a faked clock instead of waiting. The order of calls within a
 * test matters, because codes, limits and logins carry over from one call to the next.
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeEach, expect, test, vi } from 'vitest'
import { seedFirstUser } from '../../seeds/firstUser.ts'
import { testService } from '../../testService.ts'

const phone = '13911112222'
const day = 24 * 3600_000

beforeEach(() => {
  vi.spyOn(console, 'log').mockImplementation(() => {})
  // Only Date is faked: it stands still until a test moves it, while real timers and promises go
  // on, which the password hashing and the parallel requests need.
  vi.useFakeTimers({ toFake: ['Date'] })
  // Vitest runs the returned function after each test, so no moved clock or silenced console
  // reaches the next one.
  return () => {
    vi.useRealTimers()
    vi.restoreAllMocks()
  }
})

/**
 * The environment is spread last, so a test can add settings or override the first user's.
 */
function phoneOwner(environment: NodeJS.ProcessEnv = {}) {
  const made = testService({
    FIRST_USER_PHONE: '13800000000',
    FIRST_USER_PASSWORD: 'paper-and-ink',
    ...environment,
  })
  seedFirstUser(made.service)
  // Reads the file anew at each call, so lastCode() gives the latest code at that moment. A test
  // that needs an earlier code has to keep it before the next one is sent.
  const sentCodes = () =>
    readFileSync(join(made.settings.dataFolder, 'outbox.log'), 'utf8').match(/(?<=验证码 )\d{6}/g) ?? []
  return { ...made, lastCode: () => sentCodes().at(-1) ?? '' }
}

/**
 * Decodes the middle part of the token without checking its signature, which is enough to compare
 * the claims.
 */
const payloadOf = (token: unknown) =>
  JSON.parse(Buffer.from(String(token).split('.')[1] ?? '', 'base64url').toString()) as Record<string, number>

test('the first user logs in, is known by the cookie and is gone after the logout', async () => {
  const { browser } = phoneOwner()
  const ask = browser()
  const reply = await ask('/api/server/login', { username: '13800000000', password: 'paper-and-ink' })
  expect(reply).toMatchObject({ status: 200, success: true, username: '13800000000' })
  expect(payloadOf(reply.access_token)).toMatchObject({
    user_id: expect.any(Number),
    exp: expect.any(Number),
  })
  expect(await ask('/api/server/startup-data')).toMatchObject({ logged_in: true, credits: 500 })

  await ask('/api/server/logout', {})
  expect(await ask('/api/server/startup-data')).toMatchObject({ status: 401 })
  // The token's own time has not run out, so the 401 shows that an access token stops working with
  // the login it belongs to.
  const bearer = { headers: { authorization: `Bearer ${String(reply.access_token)}` } }
  expect(await ask('/api/user/credits', undefined, bearer)).toMatchObject({ status: 401 })
})

test('a wrong password and a number without an account get the same answer', async () => {
  const { browser } = phoneOwner()
  const ask = browser()
  // Both logins carry the same key but different passwords. The second must be judged by its own
  // password and not get the first one's stored success.
  const headers = { 'idempotency-key': 'w-1' }
  const logIn = (password: string) =>
    browser()('/api/server/login', { username: '13800000000', password }, { headers })
  expect(await logIn('paper-and-ink')).toMatchObject({ success: true })
  const wrong = await logIn('paper-and-glue')
  expect(wrong).toEqual({ status: 401, success: false, error: '密码错误或手机号错误' })
  // Compares the whole reply, status included, so that not even a small difference tells whether
  // the number has an account.
  expect(await ask('/api/server/login', { username: '13800000001', password: 'paper-and-ink' })).toEqual(
    wrong,
  )
})

test('a token that has run out is refreshed by the login, which ends when it is not used', async () => {
  const { browser } = phoneOwner()
  const ask = browser()
  const entries = { username: '13800000000', password: 'paper-and-ink', remember_me: true }
  const { access_token } = await ask('/api/server/login', entries)
  const credits = (token: unknown) =>
    ask('/api/user/credits', undefined, { headers: { authorization: `Bearer ${String(token)}` } })

  // The token still works after 29 days and no longer after 31, so its lifetime lies between the
  // two.
  vi.setSystemTime(Date.now() + 29 * day)
  expect(await credits(access_token)).toMatchObject({ status: 200, credits: 500 })
  vi.setSystemTime(Date.now() + 2 * day)
  expect(await credits(access_token)).toMatchObject({ status: 401, error: 'Token has expired' })
  // The body is empty: the login cookie alone vouches for the refresh, although the access token
  // has run out.
  const { token } = await ask('/api/server/refresh', {})
  expect(payloadOf(token).user_id).toBe(payloadOf(access_token).user_id)
  expect(await credits(token)).toMatchObject({ status: 200 })

  // Counted from the refresh above. A login left unused for 60 days can't be refreshed any more.
  vi.setSystemTime(Date.now() + 60 * day)
  expect(await ask('/api/server/refresh', {})).toMatchObject({ status: 401, success: false })
})

test('a registration checks the number and sends the same code again', async () => {
  const { browser, lastCode } = phoneOwner()
  const ask = browser()
  expect(await ask('/api/server/send-code', { phone })).toMatchObject({ success: true })
  const code = lastCode()
  // Logging in by the code opens the account without a password and marks the code as checked, not
  // spent, so the registration below can still use it.
  expect(await ask('/api/server/phone-login', { phone, code })).toMatchObject({ success: true })
  const entries = { username: phone, phone, code, password: 'abc123', nickname: '小雨', invite_code: '' }
  expect(await ask('/api/server/register', entries)).toMatchObject({ success: true, username: '小雨' })
  expect(await ask('/api/server/startup-data')).toMatchObject({
    username: phone,
    profile: { nickname: '小雨', phone },
    credits: 500,
  })
  expect(await ask('/api/server/login', { username: phone, password: 'abc123' })).toMatchObject({
    success: true,
  })

  // The code is used up, and a second registration can't take the account over
  expect(await ask('/api/server/phone-login', { phone, code })).toMatchObject({ status: 400 })
  // A new code for the same number is refused right after the last one; 61 seconds are enough to
  // get another.
  vi.setSystemTime(Date.now() + 61_000)
  await ask('/api/server/send-code', { phone })
  // The code is a valid new one, so the refusal comes from the password that the account already
  // has.
  const again = { ...entries, code: lastCode(), password: 'thief1' }
  expect(await ask('/api/server/register', again)).toMatchObject({ error: '该手机号已注册，请直接登录' })
  expect(await ask('/api/server/login', { username: phone, password: 'abc123' })).toMatchObject({
    success: true,
  })
})

test('codes end after five minutes or five wrong tries, and are not sent too often', async () => {
  const { browser, lastCode } = phoneOwner()
  const ask = browser()
  // Picks a code that is sure to differ from the real one, even if that happens to be 000000.
  const wrongCode = () => (lastCode() === '000000' ? '000001' : '000000')
  const send = () => ask('/api/server/send-code', { phone })
  const enter = (code: string) => ask('/api/server/phone-login', { phone, code })

  await send()
  expect(await send()).toMatchObject({ status: 429, success: false })
  // Exactly five minutes later the code no longer counts: the limit itself is already too late.
  vi.setSystemTime(Date.now() + 5 * 60_000)
  expect(await enter(lastCode())).toMatchObject({ status: 400, error: '验证码错误或已过期' })

  await send()
  // After five wrong tries even the right code is refused.
  for (let tries = 0; tries < 5; tries++) await enter(wrongCode())
  expect(await enter(lastCode())).toMatchObject({ status: 400 })

  // Two codes have gone out so far, as the refused request doesn't count. The loop sends eight
  // more, which makes ten, and the eleventh is refused although it keeps the pause of a minute.
  for (let sent = 2; sent < 10; sent++) {
    vi.setSystemTime(Date.now() + 61_000)
    expect(await send()).toMatchObject({ success: true })
  }
  vi.setSystemTime(Date.now() + 61_000)
  expect(await send()).toMatchObject({ status: 429 })
})

test('a clock that was ahead for a while keeps nobody waiting for a code', async () => {
  const { browser } = phoneOwner()
  const send = () => browser()('/api/server/send-code', { phone })
  // The first code is recorded a year ahead. Back at the real time, a wait measured from that
  // record would last a year, so records from the future must not hold up a new code.
  vi.setSystemTime(Date.now() + 365 * day)
  expect(await send()).toMatchObject({ success: true })
  vi.setSystemTime(Date.now() - 365 * day)
  expect(await send()).toMatchObject({ success: true })
})

test('a new password by code ends every login made with the old one', async () => {
  const { browser, lastCode } = phoneOwner()
  const [thief, owner] = [browser(), browser()]
  const entries = { username: '13800000000', password: 'paper-and-ink' }
  await thief('/api/server/login', entries)
  await owner('/api/server/send-code', { phone: '13800000000' })
  const reset = { phone: '13800000000', code: lastCode(), new_password: 'ink2paper' }
  expect(await owner('/api/server/reset-password', reset)).toMatchObject({ success: true })
  // The thief's cookie was valid until the reset. The owner never logged in by password here: the
  // reset itself opened the login that the next line uses.
  expect(await thief('/api/server/startup-data')).toMatchObject({ status: 401 })
  expect(await owner('/api/server/startup-data')).toMatchObject({ status: 200 })
  expect(await thief('/api/server/login', entries)).toMatchObject({ status: 401 })
})

test('nobody slips in by the old password while a new one is being set', async () => {
  const { browser, lastCode } = phoneOwner()
  // One owner and eight thieves. Eight tries stay below the ten that close the login, so the guess
  // limit doesn't hide the race.
  const [owner, ...thieves] = Array.from({ length: 9 }, () => browser())
  await owner?.('/api/server/send-code', { phone: '13800000000' })
  const reset = { phone: '13800000000', code: lastCode(), new_password: 'ink2paper' }
  const entries = { username: '13800000000', password: 'paper-and-ink' }
  // The logins may finish before or after the reset. An earlier one must be ended by it, and a
  // later one must notice that the password has changed, so what counts is the state afterwards
  // and not the single answers.
  await Promise.all([
    owner?.('/api/server/reset-password', reset),
    ...thieves.map((thief) => thief('/api/server/login', entries)),
  ])
  for (const thief of thieves) expect(await thief('/api/server/startup-data')).toMatchObject({ status: 401 })
})

test('one tap opens an account of this browser only, which gets its password once', async () => {
  const { browser } = phoneOwner({ ONE_TAP_LOGIN: '1' })
  const [mine, other] = [browser(), browser()]
  const first = await mine('/api/server/phone-auth-login', { token: 'carrier' })
  expect(first).toMatchObject({ success: true, is_new: true, need_password: true })
  // The same carrier token from another browser gives another new account, so the number depends
  // on the browser and not on the token.
  expect(await other('/api/server/phone-auth-login', { token: 'carrier' })).toMatchObject({ is_new: true })
  expect(await mine('/api/server/phone-auth-login', { token: 'carrier' })).toMatchObject({
    is_new: false,
    phone: first.phone,
  })

  const { access_token } = await mine('/api/server/phone-auth-login', { token: 'carrier' })
  const set = (entries: object) =>
    mine('/api/server/set-password', { phone: first.phone, new_password: 'abc123', access_token, ...entries })
  // The two refused calls must leave the account without a password, or the valid one after them
  // would fail: one names a number that isn't the token's, the other has a character that isn't
  // allowed.
  expect(await set({ phone: '13800000000' })).toMatchObject({ success: false })
  expect(await set({ new_password: 'abc-123' })).toMatchObject({ success: false })
  expect(await set({})).toMatchObject({ success: true })
  // The first password can be set once; from then on it takes the old password or a code.
  expect((await set({ new_password: 'other1' })).error).toContain('已设置过')
  expect(await other('/api/server/login', { username: first.phone, password: 'abc123' })).toMatchObject({
    success: true,
  })
})

test('an e-mail address registers once and then logs in; a code sent for the one serves for the other', async () => {
  const { browser, lastCode } = phoneOwner()
  const ask = browser()
  // The code is asked for with a capital letter and entered without, so both spellings must lead
  // to the same address.
  const send = () => ask('/api/server/send-email-code', { email: 'Rain@example.com' })
  const enter = (type: string) =>
    ask('/api/server/login-by-email', { email: 'rain@example.com', code: lastCode(), type })
  await send()
  // Trying to log in with an unknown address leaves the code usable, so the registration on the
  // next line succeeds with it and spends it.
  expect(await enter('login')).toMatchObject({ error: '该邮箱尚未注册' })
  expect(await enter('register')).toMatchObject({ success: true, username: 'rain@example.com' })
  expect(await enter('login')).toMatchObject({ error: '验证码错误或已过期' })
  vi.setSystemTime(Date.now() + 61_000)
  await send()
  // The same in the other direction: the address is registered by now, and the code survives for
  // the login.
  expect(await enter('register')).toMatchObject({ error: '该邮箱已注册，请直接登录' })
  expect(await enter('login')).toMatchObject({ success: true })
})

test('one tap opens no account unless the setting allows it', async () => {
  const ask = phoneOwner().browser()
  expect(await ask('/api/server/phone-auth-login', { token: 'anything' })).toMatchObject({ success: false })
  expect(await ask('/api/server/startup-data')).toMatchObject({ status: 401 })
})

test('ten wrong passwords, also side by side, close the login and the change for ten minutes', async () => {
  const { browser } = phoneOwner()
  const [owner, stranger] = [browser(), browser()]
  const logIn = (ask: typeof owner, password: string) =>
    ask('/api/server/login', { username: '13800000000', password })
  const change = (old_password: string) =>
    owner('/api/server/password', { old_password, new_password: 'abc123' }, { method: 'PUT' })
  await logIn(owner, 'paper-and-ink')
  // Counts as the first wrong try, because the password change and the login share one counter for
  // the number.
  await change('wrong')

  const guesses = await Promise.all(
    Array.from({ length: 30 }, (_, count) => logIn(stranger, `guess${count}`)),
  )
  // One try is gone already, so 9 of the 30 parallel guesses are judged and the others are turned
  // away. This holds only if a try is counted before its slow hash check ends.
  expect(guesses.filter(({ status }) => status === 401)).toHaveLength(9)
  const tooMany = { success: false, error: '尝试次数过多，请稍后再试' }
  // Once the limit is reached the right password doesn't help either, in the login or in the
  // change.
  expect(await logIn(stranger, 'paper-and-ink')).toMatchObject(tooMany)
  expect(await change('paper-and-ink')).toMatchObject(tooMany)

  vi.setSystemTime(Date.now() + 10 * 60_000)
  expect(await logIn(owner, 'paper-and-ink')).toMatchObject({ success: true })
})

test('codes are limited over all numbers and addresses together', async () => {
  const ask = phoneOwner({ CODES_PER_HOUR: '2' }).browser()
  expect(await ask('/api/server/send-code', { phone })).toMatchObject({ success: true })
  expect(await ask('/api/server/send-email-code', { email: 'a@b.cn' })).toMatchObject({ success: true })
  // This number has never had a code. It is refused because a phone number and an e-mail address
  // have used up the two of this hour.
  expect(await ask('/api/server/send-code', { phone: '13911113333' })).toMatchObject({ status: 429 })
  vi.setSystemTime(Date.now() + 3600_000)
  expect(await ask('/api/server/send-code', { phone: '13911113333' })).toMatchObject({ success: true })
})

test('the number of a one-tap account goes with the account', async () => {
  const { browser, service } = phoneOwner({ ONE_TAP_LOGIN: '1' })
  const ask = browser()
  const { phone: number } = await ask('/api/server/phone-auth-login', { token: 'carrier' })
  expect(await ask('/api/user/delete-account', { confirm: true })).toMatchObject({ ok: true })
  // Looks into the table itself, since no route would show a number left behind.
  expect(service.store.db.prepare('select * from sim where phone = ?').all(String(number))).toEqual([])
})

test('a deletion whose answer was lost is confirmed to the token of the deleted account', async () => {
  const { browser } = phoneOwner()
  const ask = browser()
  const first = { username: '13800000000', password: 'paper-and-ink' }
  const { access_token } = await ask('/api/server/login', first)
  const headers = { authorization: `Bearer ${String(access_token)}` }
  const remove = (init?: RequestInit) => ask('/api/user/delete-account', { confirm: true }, init)
  await ask('/api/server/logout', {})
  // After the logout the old token is worthless as long as its account exists.
  expect(await remove({ headers })).toMatchObject({ status: 401 }) // The account is still there
  await ask('/api/server/login', first)
  expect(await remove()).toMatchObject({ ok: true })
  expect(await remove()).toMatchObject({ status: 401 })
  // Without the token the repeated request gets a 401. With it, the service can tell that the
  // account is gone and confirms the deletion, so a client that missed the first answer can still
  // finish.
  expect(await remove({ headers })).toMatchObject({ ok: true, local_wipe: true })
})
