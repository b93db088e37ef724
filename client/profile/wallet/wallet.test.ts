/*
 * Checks the wallet from two sides: useWallet, mounted against a fake service, and the pure
 * functions that word the log's notes and times. The exchange tests start from `open`, which waits
 * for the first load, and some then change the service's answers to bring about a failure.
 */
import { expect, test, vi } from 'vitest'
import { globalFetchPatch } from '../../shell/requests/fetchGuard.ts'
import { fakeService, offline, refused } from '../../testing/fakeService.ts'
import { mountComposable } from '../../testing/mountScreen.ts'
import { useWallet } from './useWallet.ts'
import { readableNote, timeLabel } from './walletEntries.ts'

/**
 * Starts with 300 coins and, by default, 12.5 credits, enough for 1,250 coins. The wait lets the
 * load on mounting finish; before that an exchange is turned down as not loaded.
 */
async function open(credits = 12.5) {
  const service = fakeService({
    'GET /api/user/star-wallet': { success: true, balance_coin: 300 },
    'GET /api/user/credits': { credits },
    'POST /api/user/star-exchange': { success: true },
  })
  const { state, wait } = await mountComposable(useWallet)
  await wait(200)
  return { service, wallet: state }
}

// 1,250 is within the limit but no multiple of 100, and 100.5 stops at the check for whole
// numbers. The last row has 5 credits of its own and asks for exactly the 500 coins they allow.
test.each([
  [1200, '兑换成功，星币 +1,200'],
  [1300, '积分不足，最多可兑 ⭐1,250'],
  [1250, '请输入 100 的倍数（至少 100）'],
  [0, '请输入 100 的倍数（至少 100）'],
  [100.5, '请输入整数星币'],
  [500, '兑换成功，星币 +500', 5],
])('%s coins read "%s"', async (amount, text, credits = 12.5) => {
  const { wallet } = await open(credits)
  await wallet.exchange(amount)
  expect(wallet.message.value?.text).toBe(text)
})

test('an exchange whose answer got lost is told as done, and the next one is a new one', async () => {
  const { service, wallet } = await open()
  vi.stubGlobal('fetch', globalFetchPatch(fetch))
  // The exchange gets no answer, yet the wallet now reads 400, which is the 300 from before plus
  // the 100 asked for.
  service.answer({
    'POST /api/user/star-exchange': offline,
    'GET /api/user/star-wallet': { success: true, balance_coin: 400 },
  })
  await wallet.exchange(100)
  expect([wallet.message.value?.text, wallet.coins.value]).toEqual(['兑换成功，星币 +100', 400])
  // This time the balance is 400 both before and after, so the loss is told as an error.
  await wallet.exchange(100)
  expect(wallet.message.value?.text).toBe('网络错误，请稍后重试')
  await wallet.exchange(100)
  const keys = service
    .sent('POST /api/user/star-exchange')
    .map(({ headers }) => headers.get('Idempotency-Key'))
  // The first exchange was made on a balance of 300 and the second on 400, so their keys differ.
  // The third repeats the second on the same wallet and must carry the same key, so that it counts
  // as one exchange.
  expect([keys[0] === keys[1], keys[1] === keys[2]]).toEqual([false, true])
})

// The first load succeeded, so this also shows that a later failure takes `isLoaded` back to
// false.
test('credits that cannot be read fail the load instead of reading 0', async () => {
  const { service, wallet } = await open()
  service.answer({ 'GET /api/user/credits': () => refused(500, { ok: false, error: '服务出错了' }) })
  await wallet.load()
  expect([wallet.isLoaded.value, wallet.loadError.value]).toEqual([false, '账本暂时读取失败'])
})

// 'abcdefabcdef' is also a run of 12 hex digits, so it reads as 小雨 only if the known names are put
// in before the general patterns. The last three rows drop the recipient of a gift, keep a message
// that has text and leave out an empty one.
test.each([
  ['转给 g1712345678901_ab-cd', '转给 群聊'],
  ['给 0123456789abcdef0123456789ABCDEF 的红包', '给 一位vu 的红包'],
  ['给 123e4567-e89b-12d3-a456-426614174000', '给 一位vu'],
  ['给 abcdefabcdef', '给 小雨'],
  ['赠礼（送 玫瑰×2 给 小雨）', '赠礼（送 玫瑰×2）'],
  ['赠礼（送 玫瑰×2 给 小雨（附言：晚安）', '赠礼（送 玫瑰×2，附言：晚安）'],
  ['赠礼（送 玫瑰×2 给 小雨（附言：）', '赠礼（送 玫瑰×2）'],
])('the note %s reads %s', (note, shown) => {
  expect(readableNote(note, [['abcdefabcdef', '小雨']])).toBe(shown)
})

// Now is 09:00 on 1 April, as months count from 0 in Date. 23:59 on 31 March is under ten hours
// ago but reads as yesterday: calendar days count, across the month's end too.
test.each([
  ['2026-04-01 08:05:00', '今天 08:05'],
  ['2026-03-31 23:59:00', '昨天 23:59'],
  ['2026-03-07 10:00:00', '3月7日'],
  ['不久前', '不久前'],
])('the time %s reads %s', (time, label) => {
  expect(timeLabel(time, new Date(2026, 3, 1, 9).getTime())).toBe(label)
})
