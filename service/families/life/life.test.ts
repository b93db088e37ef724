/*
 * Plays simulated lives through their HTTP routes and checks the replies together with the credits
 * spent. Most tests build a world() of their own, send requests through ask, move the faked clock
 * with pass and look again: missed days are caught up by the next request, not by the passing of
 * time. Where a model takes part, testPeer gives its answers and the scheduler is run by hand,
 * since the wording happens in the background. Two tests skip HTTP and call the simulation
 * directly. The balances follow from one price: 32 credits for a day lived.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { type BigEvent, type LifeRecord, MAY_BE_MISSING } from '../../../contract/characters/life.ts'
import { testPeer } from '../../engines/testPeer.ts'
import { seededRandom } from '../../random.ts'
import { scheduler } from '../../scheduler.ts'
import { seedLife } from '../../seeds/life.ts'
import { beginLife } from '../../simulation/beginLife.ts'
import { festivalsOn } from '../../simulation/days.ts'
import { liveDay } from '../../simulation/liveDay.ts'
import { credits } from '../../store/money/credits.ts'
import { testService } from '../../testService.ts'
import { promptSections } from '../promptSections.ts'

const day = 86_400_000
/**
 * An error reply has neither life nor diary, although the type says so. Check the status or
 * compare the whole reply before reaching into it.
 */
interface Reply {
  life: LifeRecord
  diary: { content: string; locked: boolean }[]
  pending?: BigEvent
}

/**
 * Without a zone this is read as local time, and the clock times compared below are local too. Ten
 * in the morning leaves room for half a day: 22:00 is still the same date.
 */
const start = Date.parse('2026-12-01T10:00:00')

// The faked clock belongs to the whole process, so it has to go after a failed test as well, or
// the next one would start in December 2026.
afterEach(() => void vi.useRealTimers())

function world(balance = 500, environment = {}) {
  // Only Date is faked. Timers and promises run on as usual, so awaiting a reply doesn't hang,
  // while the date stands still between two calls of pass.
  vi.useFakeTimers({ toFake: ['Date'], now: start })
  const made = testService(environment)
  const { account, headers } = made.logIn(balance)
  // The body decides the method: none means GET, anything else POST, so a POST without content is
  // sent as {}. A truly empty POST, special headers or a reply that isn't JSON need app.ask
  // instead.
  const ask = async (path: string, body?: unknown) => {
    const response = await made.ask(`/api/agent/life/${path}`, {
      method: body === undefined ? 'GET' : 'POST',
      headers: { ...headers, 'content-type': 'application/json' },
      body: body === undefined ? undefined : JSON.stringify(body),
    })
    return { status: response.status, reply: (await response.json()) as Reply }
  }
  // Read straight from the store, so that looking at the balance doesn't pass through a life route
  // and cause a charge of its own.
  const balanceNow = () => made.store.use(credits).balance(account)
  return {
    ask,
    balanceNow,
    pass: (ms: number) => vi.setSystemTime(Date.now() + ms),
    app: made,
    account,
    headers,
  }
}

test('no life begins, and none is paid, for a character that was deleted on another device', async () => {
  const { ask, app, headers, balanceNow } = world()
  await app.ask('/api/agent/profile/save', {
    method: 'POST',
    headers: { ...headers, 'content-type': 'application/json' },
    body: JSON.stringify({ agent: { id: 'a1', name: '林' } }),
  })
  await app.ask('/api/agent/profile/delete', {
    method: 'POST',
    headers: { ...headers, 'content-type': 'application/json' },
    body: JSON.stringify({ agentId: 'a1' }),
  })
  // The deletion must be noticed before anything is paid, hence the check of the untouched balance
  // too.
  expect((await ask('a1/enable', { meta: { name: '林' } })).status).toBe(404)
  expect(balanceNow()).toBe(500)
})

test('a life costs its start and each further day, and a long absence only the last three', async () => {
  const { ask, balanceNow, pass } = world()
  expect((await ask('lin')).status).toBe(404)
  const { reply } = await ask('lin/enable', { meta: { name: '林' } })
  expect(reply).toMatchObject({
    success: true,
    credits: 468,
    life: { life_enabled: true, _cumulative_days: 1 },
  })
  expect((await ask('lin/enable', { meta: null })).reply).toEqual({ success: false, error: '生活已开启' })
  // Looking again on the same day is free: the balance stays at 500 - 32 = 468.
  await ask('lin')
  expect(balanceNow()).toBe(468)
  // Twenty days on it is day 21, counted from the start and not from the days paid for. Three days
  // are charged, 468 - 96 = 372. Two of them count as absence and give one line each to the
  // offline narrative; the third is the day of the return.
  pass(20 * day)
  const { life } = (await ask('lin')).reply
  expect(life._cumulative_days).toBe(21)
  expect(life.events?.filter(({ type }) => type === 'offline').length).toBeGreaterThanOrEqual(2)
  expect(life._offline_narrative?.split('\n')).toHaveLength(2)
  expect(balanceNow()).toBe(468 - 3 * 32)
})

test('the log of today tells nothing that is still to come', async () => {
  const { ask, pass } = world()
  await ask('lin/enable', { meta: null })
  // Times are padded to HH:MM, so comparing them as text gives their order. An empty log yields
  // '', which sorts before any time and passes the morning check.
  const lastEntry = async () => (await ask('lin')).reply.life.log?.today?.at(-1)?.time ?? ''
  const morning = await lastEntry()
  expect(morning < '10:01').toBe(true)
  pass(day / 2)
  const evening = await lastEntry()
  expect(evening > morning && evening < '22:01').toBe(true)
})

test('a life that can no longer be paid pauses, and a paused one costs nothing', async () => {
  const { ask, app, account, balanceNow, pass } = world(40)
  await ask('lin/enable', { meta: null })
  // The start leaves 40 - 32 = 8 credits, too few for the second day, so the life pauses instead
  // of going into debt.
  pass(day)
  expect((await ask('lin')).reply.life.life_paused).toBe(true)
  // With 108 credits the day could be paid now. The balance staying there shows that a pause
  // doesn't end by itself.
  app.store.use(credits).give(account, 100, { category: 'topup', note: '充值' }, Date.now())
  await ask('lin')
  expect(balanceNow()).toBe(108)
})

test('resuming lives and charges today only, and needs its credits', async () => {
  const { ask, balanceNow, pass } = world(70)
  await ask('lin/enable', { meta: null })
  // An empty object names no wanted state, so the route switches to the opposite of the present
  // one.
  await ask('lin/toggle-pause', {})
  pass(5 * day)
  expect((await ask('lin/toggle-pause', {})).reply.life).toMatchObject({
    life_paused: false,
    _cumulative_days: 6,
  })
  // 70 - 32 for the start and - 32 for the day of resuming leaves 6. The paused days in between
  // are counted in the age but not charged.
  expect(balanceNow()).toBe(6)

  pass(day)
  await ask('lin')
  // The unpaid day has paused the life already, so this call tries to resume. With 6 credits
  // against 32 it stays paused, and the narrative says why.
  const { life } = (await ask('lin/toggle-pause', {})).reply
  expect(life).toMatchObject({ life_paused: true, _offline_narrative: expect.stringContaining('积分不足') })
  await ask('lin/disable', {})
  expect((await ask('lin/enable', { meta: null })).status).toBe(402)
  // A start that was refused for lack of credits must leave no life behind.
  expect((await ask('lin')).status).toBe(404)
})

test('a missing life is no HTTP error for a caller that expects it, nor for a question about the diary', async () => {
  const { ask, app, headers } = world()
  // The header changes only the status: the same reply comes with 200 instead of 404.
  const answer = await app.ask('/api/agent/life/lin', { headers: { ...headers, [MAY_BE_MISSING]: '1' } })
  expect([answer.status, await answer.json()]).toMatchObject([200, { success: false }])
  expect(await ask('lin/diary/ask', {})).toMatchObject({ status: 200, reply: { success: false } })
})

test('without credits no life begins', async () => {
  const { ask, balanceNow } = world(10)
  expect(await ask('lin/enable', { meta: null })).toEqual({
    status: 402,
    reply: { success: false, error: '积分不足' },
  })
  expect(balanceNow()).toBe(10)
  expect((await ask('lin')).status).toBe(404)
})

test('a clock that was ahead for a while does not hold a life up', async () => {
  const { ask, balanceNow, pass } = world()
  await ask('lin/enable', { meta: null })
  pass(365 * day)
  await ask('lin')
  // Back to the second day after the start. The life was already brought up to a date a year
  // ahead, and must still go on from the earlier one.
  pass(-364 * day)
  // Taken after the charges of the wrong year, so that the difference is the one new day. The
  // second look below must not charge it again.
  const before = balanceNow()
  expect((await ask('lin')).reply.life._cumulative_days).toBe(2)
  await ask('lin')
  expect(balanceNow()).toBe(before - 32)
})

test('a life ends with its character, and costs nothing from then on', async () => {
  const { ask, balanceNow, pass, app, headers } = world()
  const agents = app.browser({ headers })
  await agents('/api/agent/profile/save', { agent: { id: 'a1', name: '林' } })
  await ask('a1/enable', { meta: null })
  await agents('/api/agent/profile/delete', { agentId: 'a1' })
  pass(day)
  // The tick names no character, so it also covers the way in which lives are reached without an
  // id.
  await ask('light-tick', {})
  expect((await ask('a1')).status).toBe(404)
  expect(balanceNow()).toBe(468)
})

test('a life can be taken along, whatever character its name ends with', async () => {
  const { ask, app, headers } = world()
  // The name ends with half of a surrogate pair. encodeURIComponent throws on such a character,
  // and the export puts the name into a header.
  await ask('lin/enable', { meta: { name: '林\ud83d' } })
  const file = await app.ask('/api/agent/life/lin/export', { headers })
  expect(file.headers.get('content-disposition')).toContain(encodeURIComponent('林'))
  expect(await file.text()).toContain('时间线')
})

test('an endless name and members of any form neither stop a life nor overflow the header of its file', async () => {
  const { ask, app, headers } = world()
  // JSON can carry an object whose toString is a number. Turning it into text throws in
  // JavaScript, so a profile can't simply be joined into a string without care for its members.
  const meta = { name: '林'.repeat(20_000), extra: { toString: 1 }, tags: [{ toString: 1 }] }
  expect((await ask('lin/enable', { meta })).reply).toMatchObject({ success: true })
  const file = await app.ask('/api/agent/life/lin/export', { headers })
  // One 林 takes nine characters when percent-encoded, so the full name would need 180,000. The
  // upper bound proves that it is cut, the lower one that a good part of it is kept.
  expect(file.headers.get('content-disposition')).toMatch(/^.{100,700}\.txt$/)
})

test('the diary stays closed until the character knows the user', async () => {
  const { ask } = world()
  await ask('lin/enable', { meta: null })
  expect((await ask('lin/diary')).reply).toMatchObject({
    unlocked: false,
    diary: [{ content: '', locked: true }],
  })
  expect((await ask('lin/diary/ask', {})).reply).toMatchObject({ success: true, unlocked: false })
  // Chatting brings the character closer, but the diary opens at the question that follows, not at
  // the last ping.
  for (let times = 0; times < 20; times++) await ask('lin/chat-ping', {})
  expect((await ask('lin/diary/ask', {})).reply).toMatchObject({ success: true, unlocked: true })
  const { diary } = (await ask('lin/diary')).reply
  expect(diary[0]?.locked).toBe(false)
  expect(diary[0]?.content.length).toBeGreaterThan(10)
})

test('another account sees nothing of a life', async () => {
  const { ask, app } = world()
  await ask('lin/enable', { meta: null })
  const other = app.logIn()
  // A stranger gets the same 404 as for a life that doesn't exist, so the reply doesn't tell that
  // there is one.
  expect((await app.ask('/api/agent/life/lin', { headers: other.headers })).status).toBe(404)
  expect((await app.ask('/api/agent/life/lin')).status).toBe(401)
  // The tick is sent before login too, and must not be refused.
  expect((await app.ask('/api/agent/life/light-tick', { method: 'POST' })).status).toBe(200)
})

test('years of days stay sound: nothing told twice or two ways, levels and lists within bounds', () => {
  // A fixed seed makes a failure on some late day repeatable.
  const random = seededRandom('years')
  let life = beginLife('林', { setting: '江湖' }, '2025-01-01', random)
  // Date.UTC carries days beyond the month over, so count runs through real dates: 0 is 2025-01-01
  // and 499 is 2026-05-15.
  for (let count = 0; count < 500; count++) {
    const date = new Date(Date.UTC(2025, 0, 1 + count)).toISOString().slice(0, 10)
    // Has to be read before liveDay, which adds the new day to the same history.
    const yesterday = life.log.history.at(-1)?.events ?? []
    life = liveDay(life, date, false, random)
    const today = life.events.filter((event) => event.date === date).map(({ description }) => description)
    expect(yesterday.filter((text) => today.includes(text))).toEqual([])
    // The diary must repeat the event word for word, including the names that were drawn for its
    // placeholders.
    for (const text of today) expect(life.diary.at(-1)?.content).toContain(text)
    for (const level of [life.mood.level, life.health.level, ...Object.values(life.mood.dimensions)]) {
      expect(level).toBeGreaterThanOrEqual(0)
      expect(level).toBeLessThanOrEqual(1)
    }
  }
  const whole = JSON.stringify(life)
  // JSON drops undefined members and writes NaN as null, so a hit here means that one of them was
  // built into a sentence. The braces find placeholders that were not filled.
  expect(whole).not.toMatch(/[{](friend|work|home|city)[}]|undefined|NaN/)
  // Holds only while the long lists drop their oldest entries.
  expect(whole.length).toBeLessThan(200_000)
  expect(life.wallet.balance).toBeGreaterThan(0)
})

// The lunar festivals move from year to year, here from 6 February 2027 to 3 February 2030, so a
// fixed month and day can't find them. The second row shows that the day after has no festival.
test.each([
  ['2027-02-06', '春节'],
  ['2027-02-07', undefined],
  ['2030-02-03', '春节'],
  ['2026-09-25', '中秋节'],
  ['2026-12-25', '圣诞节'],
])('%s: %s', (day, festival) => {
  expect(festivalsOn(day)[0]?.name).toBe(festival)
})

test('a life is built on the stored character where the client knows less', async () => {
  const { ask, app, headers } = world()
  const agent = { id: 'a1', name: '沈青', identity: '镖师，话很少', setting: '行走江湖' }
  await app.browser({ headers })('/api/agent/profile/save', { agent })
  // The name sent wins over the stored one, but the empty identity counts as not given. The stored
  // occupation steps in and is cut at its comma to make the position.
  const { life } = (await ask('a1/enable', { meta: { name: '阿青', identity: '' } })).reply
  expect(life).toMatchObject({ name: '阿青', setting: 'wuxia', career: { position: '镖师' } })
})

test('the named letter is marked as read, and all of them when none is named', async () => {
  const { ask, pass, app, headers } = world()
  await ask('lin/enable', { meta: null })
  // The start plus six days makes day 7, which brings the weekly letter on top of the first one.
  // The list comes newest first, so the letter named below is the second.
  pass(6 * day)
  await ask('lin/letters/read', { id: 'special-2026-12-01' })
  expect((await ask('lin/letters')).reply).toMatchObject({
    unread: 1,
    letters: [{ read: false }, { read: true }],
  })
  // Sent without any body, which ask can't do. That is the form that marks all letters.
  await app.ask('/api/agent/life/lin/letters/read', { method: 'POST', headers })
  expect((await ask('lin/letters')).reply).toMatchObject({ unread: 0 })
})

/**
 * Out of order, unpadded and with a range on purpose: the stored schedule must come out sorted, as
 * 08:00 and 10:00.
 */
const schedule = [
  { time: '10:00-12:00', activity: '补网' },
  { time: '8:00', activity: '擦灯' },
]
const lighthouse = {
  home: {
    city: '北岬',
    district: '礁石滩',
    name: '灯塔',
    housing: '自住',
    description: '风大',
    neighbors: '海鸥',
  },
  job: { company: '航标处', position: '守塔人', industry: '航运' },
  friends: [{ name: '老船长', emoji: '⚓', relationship: '棋友' }],
  weekday: schedule,
  weekend: schedule,
  goal: { description: '看一次鲸', steps: ['等'] },
}

test('the model words the world and each day, from what the rules decided', async () => {
  const { peer, environment } = await testPeer()
  const letter = { title: '来自灯塔', content: '见字如面' }
  // The patterns are phrases from worldPrompt and dayPrompt. Rewording those prompts means
  // changing them here as well.
  peer.onMessage(/生活档案/, { content: JSON.stringify(lighthouse) })
  peer.onMessage(/这一天发生的事/, { content: JSON.stringify({ diary: '只写给自己的话', letter }) })
  const { ask, pass, app, balanceNow, headers } = world(500, environment)

  expect((await ask('lin/enable', { meta: null })).reply).toEqual({ success: true, status: 'generating' })
  expect((await ask('lin')).reply).toEqual({ success: true, generating: true })
  // Until the scheduler has run, the life is reported as generating and its record is held back.
  await scheduler(app.service).tick()
  expect((await ask('lin')).reply.life).toMatchObject({
    career: lighthouse.job,
    schedule: { weekday: [{ time: '08:00' }, { time: '10:00' }] },
    _cumulative_days: 1,
  })

  pass(day)
  const { life } = (await ask('lin')).reply
  // The second day was lived by the request above; this run lets the model word it. The request to
  // the model must then contain the event that the rules chose.
  await scheduler(app.service).tick()
  expect(JSON.stringify(peer.getLastRequest()?.body)).toContain(life.events?.at(-1)?.description)
  expect((await ask('lin/letters')).reply).toMatchObject({ letters: [letter] }) // The second day brings none
  // 500 - 64 = 436: the wording by the model adds nothing to the price of the two days.
  expect(balanceNow()).toBe(500 - 2 * 32)

  // While the diary is locked, its text must not slip out through the record, the page list or the
  // export.
  for (const path of ['lin', 'lin/diary', 'lin/export']) {
    expect(await (await app.ask(`/api/agent/life/${path}`, { headers })).text()).not.toContain('只写给自己')
  }
  for (let times = 0; times < 20; times++) await ask('lin/chat-ping', {})
  await ask('lin/diary/ask', {})
  const { diary } = (await ask('lin/diary')).reply
  // The model's words have replaced the built-in text on both days, though they stayed hidden
  // until now.
  expect(diary.map(({ content }) => content)).toEqual(['只写给自己的话', '只写给自己的话'])
})

test('a life begins in the built-in wording when the model answers nonsense', async () => {
  const { peer, environment } = await testPeer()
  // Valid JSON of the wrong shape, given to whatever is asked, so neither the world nor the day
  // gets usable wording.
  peer.onMessage(/./, { content: '{"home":1}' })
  const { ask, app } = world(500, environment)
  await ask('lin/enable', { meta: null })
  await scheduler(app.service).tick()
  expect((await ask('lin')).reply.life._today_narrative).toMatch(/。/)
  expect((await ask('lin/letters')).reply).toMatchObject({ letters: [{ title: '第一封信' }] })
})

test('an event is cancelled only by those who see it', async () => {
  const { ask, app, account } = world()
  seedLife(app.service, account, { history: true })
  const { pending } = (await ask('林小满/big-events')).reply
  // A page that is out of date names an event that is gone. Cancelling must then leave the present
  // one as it was.
  expect((await ask('林小满/big-events/cancel', { title: '早就过去的事' })).status).toBe(409)
  expect((await ask('林小满/big-events')).reply.pending).toEqual(pending)
  expect((await ask('林小满/big-events/cancel', { title: pending?.title })).status).toBe(200)
  expect((await ask('林小满/big-events')).reply.pending).toBeNull()
})

test('the first life is filled, and free until it is switched on anew', async () => {
  const { ask, pass, app, account, balanceNow } = world()
  seedLife(app.service, account, { history: true })
  for (const list of ['dreams', 'memories', 'timeline', 'diary', 'letters']) {
    // The path means index 2 of the list, so at least three entries are needed.
    expect((await ask(`林小满/${list}`)).reply).toHaveProperty([list, 2])
  }
  const { pending } = (await ask('林小满/big-events')).reply
  expect(pending).toMatchObject({ status: 'pending' })
  const told = promptSections(app.service, { account, characterKey: '林小满', lines: [] })
  expect(told.map(({ text }) => text).join()).toContain(`${pending?.description}\n你拿不定主意`)
  pass(3 * day)
  const { life } = (await ask('林小满')).reply
  // Three days after a seeded life of 30. The balance below is still 500, so these days were free.
  expect(life._cumulative_days).toBe(33)
  expect(life._world_time?.date_display).toContain(life.events?.at(-1)?.date)
  expect(balanceNow()).toBe(500)

  // Switching off ends the free life. The new start costs the usual 32 credits.
  await ask('林小满/disable', {})
  pass(day)
  await ask('林小满/enable', {})
  expect(balanceNow()).toBe(468)
})
