/*
 * Checks the star coin routes from the outside: exchange, sending and receiving, gifts and orders,
 * and finally the choice of occasion by date. Apart from that last table, each test creates a
 * user, calls the routes with that login and reads balances straight from the stores, so a wrong
 * entry shows even when the response looks right. The amounts follow from the start of 300 coins,
 * and 500 credits unless the test passes another number.
 */
import { afterEach, expect, test, vi } from 'vitest'
import type { GiftShop } from '../../../contract/money/coins.ts'
import { seedCharacters } from '../../seeds/characters.ts'
import { seedStarCoins } from '../../seeds/starCoins.ts'
import { bonds } from '../../store/characters/bonds.ts'
import { credits } from '../../store/money/credits.ts'
import { starWallets } from '../../store/money/starWallets.ts'
import { testService } from '../../testService.ts'
import { lifeKeeper } from '../life/keeper.ts'
import { promptSections } from '../promptSections.ts'
import { occasionOn } from './occasions.ts'

// Runs after a failed test too, so the faked date of the birthday test can't leak into the others.
afterEach(() => void vi.useRealTimers())

/** A user with 300 star coins and the agents a, b and c. */
async function user(balance = 500, app = testService()) {
  // The balance is in credits. Passing an existing app puts a second user into the same stores.
  const login = app.logIn(balance)
  const { account } = login
  const ask = app.browser(login)
  seedStarCoins(app.service, account)
  for (const id of ['a', 'b', 'c']) await ask('/api/agent/profile/save', { agent: { id, name: `小${id}` } })
  return {
    app,
    account,
    ask,
    send: (agent_id: string, kind: string, amount_coin: number) =>
      ask('/api/user/star-send', { agent_id, kind, amount_coin, note: '' }),
    receive: async (id: string, amount_coin: number, biz_key: string) =>
      (await ask(`/api/agent/life/${id}/star-receive`, { amount_coin, biz_key })).success,
    shop: async () => (await ask('/api/gift/shop?agent_id=a')) as unknown as GiftShop,
    // Coins come first, then credits; the expected pairs below keep this order.
    money: () => [app.store.use(starWallets).balance(account), app.store.use(credits).balance(account)],
    affinity: (key: string) => app.store.use(bonds).of(account, key).affinity,
  }
}

test('an exchange moves both balances with their entries, once for its key', async () => {
  const { ask, money } = await user(6)
  const keyed = { headers: { 'idempotency-key': 'k' } }
  await ask('/api/user/star-exchange', { amount_coin: 500 }, keyed)
  // The repeated key gets the first outcome again: 300 + 500 = 800 coins, not 1300.
  expect(await ask('/api/user/star-exchange', { amount_coin: 500 }, keyed)).toMatchObject({
    balance_coin: 800,
  })
  // One credit buys 100 coins, so 6 - 5 leaves one: 200 coins would need two. The other amounts
  // are not positive multiples of 100.
  for (const amount_coin of [200, 50, -100, 100.5])
    expect(await ask('/api/user/star-exchange', { amount_coin })).toMatchObject({ success: false })
  expect(money()).toEqual([800, 1])
  // The array must match in length as well, so this also proves that neither the repeated request
  // nor a refused one left an entry. The newest entry comes first, and the 300 are the seeded
  // coins.
  expect((await ask('/api/user/star-wallet')).log).toMatchObject([
    { amount: 500, type: 'exchange' },
    { amount: 300 },
  ])
  // The last credit can still be spent, down to exactly zero.
  await ask('/api/user/star-exchange', { amount_coin: 100 })
  expect(money()).toEqual([900, 0])
})

test('a send takes nothing when the coins are short or the receiver is unknown', async () => {
  const { send, money } = await user()
  expect(await send('a', 'transfer', 400)).toMatchObject({ success: false, error: '星币不足' })
  expect(await send('nobody', 'transfer', 100)).toMatchObject({ status: 404 })
  expect(money()).toEqual([300, 500])
})

test('a character receives only what this user sent to it, once for each key', async () => {
  const { app, send, receive, affinity } = await user()
  // Nothing has been sent yet, so there is nothing to receive.
  expect(await receive('a', 200, '1-a-200')).toBe(false)
  await send('a', 'transfer', 200)
  expect(await receive('b', 200, '1-b-200')).toBe(false)
  // The other user shares the app and also has an agent a, but the coins were sent from the first
  // account.
  expect(await (await user(500, app)).receive('a', 200, '1-a-200')).toBe(false)
  expect(await receive('a', 200, '1-a-200')).toBe(true)
  // A repeated key reports success again without paying twice; the new key on the next line fails
  // because the 200 coins are used up.
  expect(await receive('a', 200, '1-a-200')).toBe(true)
  expect(await receive('a', 200, '2-a-200')).toBe(false)
  // Receiving 200 coins adds 2 to the affinity. A second count of the repeated key would show
  // here.
  expect([affinity('a'), affinity('b')]).toEqual([2, 0])
})

test('shares of a group red packet and a waiting transfer can be received in any order, and no coin more', async () => {
  const { send, receive } = await user()
  await send('a', 'transfer', 200)
  await send('g1', 'group_redpacket', 100)
  // The shares 37 and 63 make up the packet of 100, and 200 is the whole transfer. That uses up
  // all 300 coins sent, so even a single coin for c is refused.
  const receipts = [
    ['a', 37],
    ['b', 63],
    ['a', 200],
    ['c', 1],
  ] as const
  const outcomes = []
  // Awaited one by one, because the outcome of each receipt depends on those before it.
  for (const [id, coins] of receipts) outcomes.push(await receive(id, coins, `1-${id}-${coins}`))
  expect(outcomes).toEqual([true, true, true, false])
})

test("coins for a skill arrive at once, in its life's purse and in its prompt", async () => {
  const { app, account, ask, send, receive } = await user()
  seedCharacters(app.service, account, { history: false })
  // The purse belongs to the life record, so the life is enabled before the first reading.
  await ask('/api/agent/life/林小满/enable', {})
  const purse = () => lifeKeeper(app.service).record(account, '林小满')?.wallet?.balance ?? 0
  const before = purse()
  await send('林小满', 'redpacket', 300)
  // The send has already delivered the coins, so nothing waits to be received, and the purse must
  // grow by 300 only once.
  expect(await receive('林小满', 300, '1')).toBe(false)
  expect(purse()).toBe(before + 300)
  expect(
    JSON.stringify(promptSections(app.service, { account, characterKey: '林小满', lines: [] })),
  ).toContain('300 星币')
})

test('credits make up for a gift only after a confirmation, and only when they suffice', async () => {
  const { ask, money, affinity } = await user(3)
  const gift = { agent_id: 'a', gift_id: 'headphones', qty: 1, note: '' }
  // The gift comes to 520 coins. With 300 in the wallet 220 are missing, which takes 3 whole
  // credits, or 300 coins; after the purchase 600 - 520 = 80 remain.
  expect(await ask('/api/gift/send', gift)).toMatchObject({
    require_convert: true,
    need_coin: 300,
    need_credits: 3,
  })
  // Two gifts come to 1040 coins, 740 more than the wallet holds. That would take 8 credits, and
  // with only 3 the refusal must leave coins, credits and affinity untouched.
  expect(await ask('/api/gift/send', { ...gift, qty: 2, confirm: true })).toMatchObject({ success: false })
  expect([...money(), affinity('a')]).toEqual([300, 3, 0])
  expect(await ask('/api/gift/send', { ...gift, confirm: true })).toMatchObject({
    success: true,
    balance_coin: 80,
  })
  expect(money()).toEqual([80, 0])
  expect(affinity('a')).toBeGreaterThan(5)
})

test('a granted wish leaves the list, and the birthday gift is sold on that day only', async () => {
  // Only Date is faked, so real timers still run for the requests.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(2026, 0, 30, 12) })
  const { app, account, ask, shop } = await user()
  const give = (gift_id?: string) => ask('/api/gift/send', { agent_id: 'a', gift_id, confirm: true })
  const [wish, ...others] = (await shop()).wish_ids
  await give(wish)
  expect((await shop()).wish_ids).toEqual(others)

  // The birthday is read from the life record, which is why the life is enabled first.
  await ask('/api/agent/life/a/enable', {})
  expect(await give('birthday_cake')).toMatchObject({ status: 404 })
  const { month = 1, day } = lifeKeeper(app.service).record(account, 'a')?.birthday ?? {}
  // Months in Date count from zero, while the record counts them from one.
  vi.setSystemTime(new Date(2026, month - 1, day, 12))
  expect(await give((await shop()).birthday_gift?.id)).toMatchObject({ success: true })
})

test('an order is priced from the menu, and refused whole for an unknown dish', async () => {
  const { ask, money } = await user()
  const order = (...items: object[]) => ask('/api/shop/order', { agent_id: 'a', mode: 'takeout', items })
  expect(await order({ id: 'latte', qty: 1 }, { id: 'gone', qty: 1 })).toMatchObject({ status: 404 })
  expect(await order({ id: 'latte', qty: -1 })).toMatchObject({ status: 400 })
  // The price of 1 sent for the curry has no effect: the menu makes the order 74 coins, and 300 -
  // 74 = 226.
  expect(await order({ id: 'latte', qty: 2 }, { id: 'curry', qty: 1, price: 1 })).toMatchObject({
    success: true,
  })
  expect(money()).toEqual([226, 500])
})

// The Mid-Autumn Festival of 2026 falls on 25 September: three days before it the shop already
// offers its gifts, and a day after it the season is back. Days without a festival get their
// season.
test.each([
  ['2026-09-22', '中秋节'],
  ['2026-09-26', '秋日'],
  ['2026-12-24', '圣诞节'],
  ['2026-02-25', '冬日'],
  ['2026-04-01', '春日'],
])('on %s the shop offers gifts for %s', (day, name) => {
  expect(occasionOn(day)?.name).toBe(name)
})
