import type { Service } from '../service.ts'
import { credits } from '../store/money/credits.ts'
import { MINUTE_MS } from '../time.ts'

/** A ledger of years for the first user, for measurements. It leaves the balance as it was. */
export function seedLongLedger({ store, settings, now }: Service, account: number, { history = false }) {
  if (!history) return
  const money = store.use(credits)
  for (let left = settings.longLedger; left > 1; left -= 2) {
    money.give(account, 3, { category: 'checkin', note: '每日签到' }, now() - left * MINUTE_MS)
    money.charge(account, 3, { category: 'chat', note: '主聊', role: '顾砚' }, now() - (left - 1) * MINUTE_MS)
  }
}
