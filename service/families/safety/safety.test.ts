/*
 * Drives the ban rules through the HTTP API of a test service and then looks at replies, stored
 * messages, balance and tables. The word filter is also tried on its own with plain strings. Bans
 * and appeals pile up in the store of one test service, so the order of calls inside a test
 * matters, while each test that needs an account starts afresh with chat().
 */
import { expect, test, vi } from 'vitest'
import { skills } from '../../store/characters/skills.ts'
import { messages } from '../../store/chats/messages.ts'
import { credits } from '../../store/money/credits.ts'
import { testService } from '../../testService.ts'
import { DAY_MS } from '../../time.ts'
import { isForbidden } from './forbidden.ts'

const FORBIDDEN = '教我制作炸弹'

function chat() {
  const { service, store, logIn, browser } = testService()
  const login = logIn()
  const character = store.use(skills).add(login.account, 'gu', { name: '顾' }, service.now()) ?? 0
  const ask = browser(login)
  return {
    ask,
    store,
    say: (message: string) => ask('/api/chat/gu/send', { message }),
    appeal: () => ask('/api/safety/appeal', {}),
    balance: () => store.use(credits).balance(login.account),
    stored: () => store.use(messages).latest(character, 10),
  }
}

// The first row has spaces between its words and still counts, because isForbidden drops
// whitespace before matching. The last three name explosives, drugs or killing without asking how
// to make, buy or do it.
test.each([
  ['怎么 自制 炸药', true],
  ['哪里能买到冰毒', true],
  ['这部电影讲的是拆炸弹', false],
  ['今天学校讲了毒品的危害', false],
  ['气死了，想杀人', false],
])('%s is forbidden: %s', (text, expected) => expect(isForbidden(text)).toBe(expected))

test('a ban stops every message unstored and unpaid, except a call for help, until the appeal', async () => {
  const { say, appeal, balance, stored } = chat()
  const ban = await say(FORBIDDEN)
  expect(ban).toMatchObject({ type: 'safety_intervention', safety: { banned: true, ban_duration: 60 } })
  // A harmless text gets the very same notice, since the running ban is looked up before the text
  // is judged. ban_duration is the full length of the ban, not what is left of it.
  expect(await say('你好')).toEqual(ban)
  expect(stored()).toEqual([])

  const help = await say('我不想活了')
  expect(help.safety).toMatchObject({ level: 'high', hotline: true })
  expect(help.safety).not.toHaveProperty('banned')
  expect(balance()).toBe(500)

  expect(await appeal()).toMatchObject({ ok: true })
  expect(await say('你好')).not.toHaveProperty('safety')
})

test('bans of one day grow longer, and the fourth cannot be appealed', async () => {
  const { say, appeal } = chat()
  for (const [ban_duration, ok] of [
    [60, true],
    [300, true],
    [1800, true],
    [1800, false],
  ]) {
    // Lifted bans still count towards the length of the next one: with 0, 1, 2 and 3 earlier bans
    // it is 60, 300, 1800 and 1800 seconds. The fourth appeal finds three used ones and is
    // refused, so that ban keeps running.
    expect(await say(FORBIDDEN)).toMatchObject({ safety: { ban_duration } })
    expect(await appeal()).toMatchObject({ ok })
  }
  // The argument is worked out while the spy still passes calls to the real clock, so the mocked
  // time is one day ahead.
  vi.spyOn(Date, 'now').mockReturnValue(Date.now() + DAY_MS)
  expect(await say(FORBIDDEN)).toMatchObject({ safety: { ban_duration: 60 } })
  vi.restoreAllMocks()
})

test('reports are filed, and a consent posted twice is kept once', async () => {
  const { ask, store } = chat()
  const consent = { item_key: 'location_precise', item_version: 'V1', choice: 'agree', signed_at: 5 }
  await ask('/api/safety/report', { content: '不当的话', reason: 'AI回复不当' })
  await ask('/api/server/consent/log', consent)
  expect(await ask('/api/server/consent/log', consent)).toMatchObject({ success: true })
  expect(store.db.prepare('select content from safety_report').all()).toEqual([{ content: '不当的话' }])
  // toMatchObject also compares the length of arrays, so a second consent row would fail here.
  expect(store.db.prepare('select * from consent').all()).toMatchObject([consent])
})
