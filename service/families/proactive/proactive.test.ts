/*
 * Drives proactive messages through the HTTP routes and the scheduler, with a faked Date that
 * starts on Monday 5 January 2026 at 08:00. withAgent sets up one user with the character a1,
 * which starts switched off, so most tests call switchOn first. A test then moves the clock with
 * at, which runs one scheduler tick, and reads the pushed messages, the balance or the status.
 * Times must move forward within a test, since everything sent or planned stays in the store.
 */
import { afterEach, expect, test, vi } from 'vitest'
import type { ProactiveStatus, RecurringTask, ScheduledTask } from '../../../contract/chat/proactive.ts'
import { createApp } from '../../app.ts'
import { testPeer } from '../../engines/testPeer.ts'
import { scheduler } from '../../scheduler.ts'
import { characters } from '../../store/characters/characters.ts'
import { messages } from '../../store/chats/messages.ts'
import { credits } from '../../store/money/credits.ts'
import { Store } from '../../store/store.ts'
import { testService } from '../../testService.ts'

afterEach(() => vi.useRealTimers())

/** A local time in January 2026, whose 5th is a Monday: "5 09:30". */
const moment = (text: string) => {
  // Splitting at the space or colon also takes one-digit hours, as in "5 8:30" from the hour loops
  // below. Parts left out count as 0.
  const [day = 0, hours = 0, minutes = 0] = text.split(/[ :]/).map(Number)
  return new Date(2026, 0, day, hours, minutes).getTime()
}

async function withAgent({ balance = 500, environment = {} } = {}) {
  // Only Date is faked. It stands still until a test sets it, while real timers keep running, so
  // that awaited requests can finish.
  vi.useFakeTimers({ toFake: ['Date'], now: moment('5 08:00') })
  const { service, store, browser, logIn } = testService(environment)
  const login = logIn(balance)
  const ask = browser(login)
  await ask('/api/agent/profile/save', { agent: { id: 'a1', name: '阿岚', setting: '守灯塔的人' } })
  const id = store.use(characters).findCharacter(login.account, 'a1')?.id ?? 0
  // A jump runs a single tick, not those in between: whatever fell due on the way is handled late,
  // by this tick.
  const at = async (time: string, running = service) => {
    vi.setSystemTime(moment(time))
    await scheduler(running).tick()
  }
  const pushed = () =>
    store
      .use(messages)
      .pushed(id, 100)
      .map(({ content }) => content)
  return {
    ask,
    at,
    pushed,
    stranger: browser(logIn()),
    count: (text: string) => pushed().filter((content) => content === text).length,
    balance: () => store.use(credits).balance(login.account),
    settings: (changes: object) => ask('/api/proactive/settings', changes),
    switchOn: () => ask('/api/proactive/settings', { agents: { a1: true } }),
    addTask: (time: string, content: string) => ask('/api/proactive/schedule/a1/task', { time, content }),
    status: async () => ((await ask('/api/proactive/status')) as unknown as ProactiveStatus).agents[0],
    userWrites: () => store.use(messages).add(id, 'user', '在吗', {}, Date.now()),
    /** Another process on the same data folder. */
    restartAt: async (time: string) => {
      // The copy opens its own Store on the same folder, so it has to learn from disk what the
      // first service already sent. The first store stays open, and tests go on using it
      // afterwards.
      const restarted = { ...service, store: new Store(service.settings.dataFolder) }
      createApp(restarted)
      await at(time, restarted)
      restarted.store.close()
    },
  }
}

test('a character that is gone is not switched on, and neither is what was asked along with it', async () => {
  const { settings, status } = await withAgent()
  // Both forms name an unknown character to be switched on, once directly and once under changed.
  // The first also asks for a1, which must stay off because the request is refused before anything
  // is saved.
  for (const change of [{ agents: { a1: true, gone: true } }, { changed: { agents: { gone: true } } }])
    expect(await settings(change)).toMatchObject({ status: 404 })
  expect((await status())?.enabled).toBe(false)
  // Switching off an unknown character is accepted, as there is nothing left to do.
  expect(await settings({ agents: { gone: false } })).toMatchObject({ ok: true })
})

test('all settings are saved as sent, unless the switch that the user changed is named', async () => {
  const { ask, settings, status } = await withAgent()
  // With global_enabled present and changed absent, this counts as the whole list, so the unknown
  // key is passed over instead of refused.
  const whole = { global_enabled: false, silent_night: true, agents: { a1: true, gone: true } }
  const saved = async () => [(await ask('/api/proactive/status')).global_enabled, (await status())?.enabled]
  expect(await settings(whole)).toMatchObject({ ok: true })
  expect(await saved()).toEqual([false, true])
  // Only what stands under changed is applied: the a1: false beside it is ignored, and a1 stays
  // on.
  await settings({ ...whole, agents: { a1: false }, changed: { global_enabled: true } })
  expect(await saved()).toEqual([true, true])
})

test('a task is sent at its minute and only once, also over a restart', async () => {
  const { ask, at, count, switchOn, addTask, restartAt, stranger } = await withAgent()
  await switchOn()
  await addTask('08:10', '起床了')
  await addTask('08:20', '出门了')
  // It is 08:00, so 07:00 has passed and the task is due on the 6th.
  await addTask('07:00', '明早见')
  const { task_id } = await addTask('08:15', '不要这条')
  expect(await stranger('/api/proactive/schedule/a1/cancel', { task_id })).toMatchObject({ status: 404 })
  expect(await ask('/api/proactive/schedule/a1/cancel', { task_id })).toMatchObject({ ok: true })

  await at('5 08:09')
  expect(count('起床了')).toBe(0)
  await at('5 08:10')
  expect(count('起床了')).toBe(1)
  // The 08:20 task is 20 minutes late here, well within the day that a user's task may wait. The
  // first service, ticking at 08:41, must find it marked as sent.
  await restartAt('5 08:40')
  await at('5 08:41')
  expect(['起床了', '出门了', '明早见', '不要这条'].map(count)).toEqual([1, 1, 0, 0])
  const { tasks } = await ask('/api/proactive/schedule/a1')
  // The filter leaves out what the character planned by itself, whose times this test doesn't fix.
  expect((tasks as ScheduledTask[]).filter((task) => task.user_added)).toMatchObject([
    { time: '08:10', status: 'sent' },
    { time: '08:20', status: 'sent' },
    { time: '07:00', status: 'pending' },
  ])
  expect(await ask('/api/proactive/collect')).toMatchObject({ messages: [{ slug: 'a1' }, { slug: 'a1' }] })
  expect(await ask('/api/proactive/collect')).toMatchObject({ messages: [] })
  await at('6 07:00')
  expect(count('明早见')).toBe(1)
})

// Clearing a chat takes away the words but not the record of sending. The sent task stays listed
// with empty content, and the task still pending keeps its words. The cleared time is in
// microseconds, a thousand to the millisecond, and lies after the sent message.
test.each([
  { way: 'with all chats', path: '/api/user/clear-all', body: undefined, method: 'DELETE' },
  {
    way: 'with its own chat',
    path: '/api/agent/history/import',
    body: { agentId: 'a1', messages: [], removed: [], cleared: new Date(2026, 0, 6).getTime() * 1000 },
    method: 'POST',
  },
])('the words of a sent message go $way, and its sending still counts', async ({ path, body, method }) => {
  const { ask, at, switchOn, addTask, status } = await withAgent()
  await switchOn()
  await addTask('08:10', '起床了')
  await addTask('08:20', '出门了')
  await at('5 08:10')
  await ask(path, body, { method })
  expect(await ask('/api/proactive/collect')).toMatchObject({ messages: [] })
  const { tasks } = (await ask('/api/proactive/schedule/a1')) as unknown as { tasks: ScheduledTask[] }
  expect(tasks.filter(({ user_added }) => user_added)).toMatchObject([
    { content: '', status: 'sent' },
    { content: '出门了', status: 'pending' },
  ])
  // The user has never written, so each sent record counts as unanswered, and this number comes
  // from the records, not from the cleared chat.
  expect((await status())?.unreplied_count).toBe(1)
})

test('a task tells whether its character may send it', async () => {
  const { addTask, switchOn, settings } = await withAgent()
  // A task is stored even while its character is off. The flag tells the state at that moment, and
  // the global switch weighs as much as the character's own.
  const answers = [await addTask('09:00', '起床')]
  await switchOn()
  answers.push(await addTask('09:00', '起床'))
  await settings({ global_enabled: false })
  answers.push(await addTask('09:00', '起床'))
  expect(answers.map(({ is_active }) => is_active)).toEqual([false, true, false])
})

test('a weekly task is sent on its days, and weeks without the service bring no flood', async () => {
  const { ask, at, count, switchOn, restartAt } = await withAgent()
  await switchOn()
  // Day 0 is Monday and day 2 is Wednesday, so the task is due on the 5th, 7th, 12th, 14th and so
  // on.
  const { task_id } = await ask('/api/proactive/recurring/a1/task', {
    days: [2, 0],
    time: '08:30',
    content: '喝水',
  })
  const sentToday = async () =>
    ((await ask('/api/proactive/recurring/a1')).tasks as RecurringTask[])[0]?.today_sent

  await at('5 08:30')
  await restartAt('5 08:31')
  // The restarted service ticks a minute later and must not send again. today_sent is keyed by the
  // local day, so on Tuesday it is empty.
  expect([count('喝水'), await sentToday()]).toEqual([1, { '2026-01-05': true }])
  await at('6 08:30')
  expect([count('喝水'), await sentToday()]).toEqual([1, {}])
  await at('7 08:30')
  expect(count('喝水')).toBe(2)
  // The search for a missed time starts a day before now, at 12:00 on the 25th, and finds 08:30 on
  // the 26th. The 12th, 14th, 19th and 21st are dropped, and the next time moves to the 28th, so
  // the second tick adds nothing.
  for (const time of ['26 12:00', '26 12:01']) await at(time)
  expect(count('喝水')).toBe(3)
  await ask('/api/proactive/recurring/a1/delete', { task_id })
  await at('28 08:30')
  expect(count('喝水')).toBe(3)
})

test('an open chat is told of a message that was sent at its time, until it has fetched it', async () => {
  const { ask, at, switchOn, addTask } = await withAgent()
  const isTold = async () => (await ask('/api/chat/a1/followup')).fired
  await switchOn()
  await addTask('08:10', '起床了')
  expect(await isTold()).toBe(false)
  await at('5 08:10')
  expect(await isTold()).toBe(true)
  // Fetching the history is what ends the notice; asking for the follow-up alone doesn't.
  await ask('/api/agent/history?agentId=a1')
  expect(await isTold()).toBe(false)
})

test('the night’s silence holds a task until morning', async () => {
  const { at, count, settings, addTask } = await withAgent()
  await settings({ silent_night: true, agents: { a1: true } })
  await addTask('23:00', '晚安')
  await at('5 23:00')
  // During silence the message is neither sent nor skipped, so it stays due. At 08:00 the night is
  // over and the task is nine hours late, still within its day.
  await at('6 07:59')
  expect(count('晚安')).toBe(0)
  await at('6 08:00')
  expect(count('晚安')).toBe(1)
})

test.each([
  ['the global switch', 'settings', { global_enabled: false }, { global_enabled: true }],
  ['its own switch', 'settings', { agents: { a1: false } }, { agents: { a1: true } }],
  ['a block', 'block/a1', { blocked: true }, { blocked: false }],
])(
  'a character stopped by %s sends nothing, costs nothing and makes up for nothing',
  async (_, path, stop, resume) => {
    const { ask, at, pushed, count, balance, switchOn, addTask } = await withAgent()
    await switchOn()
    await addTask('22:00', '在吗')
    await ask(`/api/proactive/${path}`, stop)
    // The tick at 22:00 finds the character stopped and closes the task as skipped. That is why
    // resuming on the next morning brings nothing back.
    for (const time of ['5 12:00', '5 22:00', '6 08:00']) await at(time)
    expect([pushed(), balance()]).toEqual([[], 500])
    await ask(`/api/proactive/${path}`, resume)
    await at('6 08:01')
    // The new day's plan may be made by this tick, but planning only checks the balance. The fee
    // comes with the first message.
    expect([count('在吗'), balance()]).toEqual([0, 500])
  },
)

// The day's fee is 10 credits: 25 falls to 15 on the 5th and to 5 on the 6th, which is too little
// for the 7th.
test('a day is paid once; without credits nothing is sent or switched on, but switching off works', async () => {
  const { at, count, balance, settings, switchOn, addTask, status } = await withAgent({ balance: 25 })
  await switchOn()
  await addTask('08:10', '起床了')
  await at('5 08:10')
  // Switching off and on again within a paid day must not charge a second time.
  await settings({ agents: { a1: false } })
  await switchOn()
  await addTask('08:20', '出门了')
  await at('5 08:20')
  expect([count('出门了'), balance()]).toEqual([1, 15])
  await addTask('07:00', '早安')
  await at('6 07:00')
  await addTask('06:00', '早')
  await at('7 07:00')
  expect([balance(), count('早')]).toEqual([5, 0])

  // The character is already on, so its switch is unchanged and the balance isn't looked at.
  expect(await settings({ silent_night: true, agents: { a1: true } })).toMatchObject({ ok: true })
  expect(await settings({ agents: { a1: false } })).toMatchObject({ ok: true })
  expect(await switchOn()).toMatchObject({ status: 403, error: '积分不足' })
  // The switch is changed before the balance is checked, so this shows that the refusal also
  // undoes the change.
  expect(await status()).toMatchObject({ enabled: false })
})

test('a character writes by its own plan, gives up when it is ignored, and calls once after days', async () => {
  const { at, switchOn, status, userWrites } = await withAgent()
  // Ticks at half past each hour from 8:30 to 23:30, often enough that planned chats are met
  // before their two hours of allowed delay run out.
  const liveDay = async (day: number) => {
    for (let hour = 8; hour < 24; hour++) await at(`${day} ${hour}:30`)
  }
  await switchOn()
  userWrites()
  await liveDay(5)
  const first = await status()
  expect(first?.persona_today).toBeGreaterThan(0)
  // The user wrote at 08:00 and the last tick was at 23:30, hence 15.5 hours.
  expect(first).toMatchObject({ unreplied_count: first?.persona_today, last_chat_ago: 15.5 })
  await liveDay(6)
  await liveDay(7)
  // Two days after the user's message, at 08:00 on the 7th, a reunion becomes possible even though
  // three chats went unanswered. Once sent it is among the ignored messages, so no second one
  // follows on the 8th or 9th.
  expect(await status()).toMatchObject({ reunion_today: 1 })
  await liveDay(8)
  await liveDay(9)
  expect(await status()).toMatchObject({ persona_today: 0, reunion_today: 0 })
  userWrites()
  expect(await status()).toMatchObject({ unreplied_count: 0 })
})

test('a day on which an unanswered character may send nothing is free, until the user writes again', async () => {
  const { at, balance, switchOn, status, userWrites, addTask, count, settings } = await withAgent()
  await switchOn()
  userWrites()
  for (let day = 5; day < 9; day++) for (let hour = 8; hour < 24; hour++) await at(`${day} ${hour}:30`)
  // Three unanswered chats, which is the limit, and the one reunion message.
  expect(await status()).toMatchObject({ unreplied_count: 4 })
  const before = balance()
  for (let day = 9; day < 20; day++) await at(`${day} 12:00`)
  // Switching on again must not charge either, as the character has nothing it may open with.
  await settings({ agents: { a1: false } })
  await switchOn()
  expect(balance()).toBe(before)

  // A task set by the user isn't bound by the limit on unanswered messages: it goes out and costs
  // that day's 10 credits.
  await addTask('12:30', '吃药')
  await at('19 12:30')
  expect([count('吃药'), balance()]).toEqual([1, before - 10])
  // The user's message resets the unanswered count, so the character plans again on the 20th and a
  // second fee is due, 20 credits in all.
  userWrites()
  for (let hour = 8; hour < 24; hour++) await at(`20 ${hour}:30`)
  expect(balance()).toBe(before - 20)
})

test('a day on which the model fails all the time is free', async () => {
  // No answer is set up on the peer. The fee is taken together with storing a message, so without
  // a text there is nothing to charge.
  const { environment } = await testPeer()
  const { at, balance, pushed, switchOn } = await withAgent({ environment })
  await switchOn()
  for (let hour = 8; hour < 24; hour++) await at(`5 ${hour}:30`)
  expect([pushed(), balance()]).toEqual([[], 500])
})

test('a quiet open chat gets a line from the model, sooner from a talkative agent', async () => {
  const { peer, environment } = await testPeer()
  peer.onMessage(/安静了一会儿/, { content: '灯亮了。' })
  const { ask, pushed, switchOn, balance } = await withAgent({ environment })
  const check = (talkativeness: number) =>
    ask('/api/agent/proactive', {
      agents: [{ id: 'a1', talkativeness }],
      history: [{ type: 'user', text: '今晚有雾吗', name: '用户' }],
      lastActivity: Date.now() - 125_000,
    })

  // Refused although the silence is long enough, because the character is still switched off.
  expect(await check(1)).toMatchObject({ triggered: false })
  await switchOn()
  expect(await check(0)).toMatchObject({ triggered: false })
  expect(await check(1)).toMatchObject({ triggered: true, content: '灯亮了。' })
  // The prompt must hold the agent's setting and, after it, the line shown on screen, which was
  // sent only in the request.
  expect(JSON.stringify(peer.getLastRequest()?.body)).toMatch(/守灯塔的人.*今晚有雾吗/)
  // The line is returned in the answer for the chat to append, so it must not be pushed as well.
  expect(pushed()).toEqual([])

  // A new day makes a new fee due, so the failed call can be seen to cost nothing and the later
  // successful one 10 credits.
  vi.setSystemTime(moment('6 08:00'))
  const before = balance()
  peer.nextRequestError(500)
  expect([await check(1), balance()]).toMatchObject([{ triggered: false }, before])
  vi.setSystemTime(moment('6 09:00')) // Unasked lines pause after a failure
  expect([await check(1), balance()]).toMatchObject([{ triggered: true }, before - 10])
})
