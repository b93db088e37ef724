import { Hono } from 'hono'
import { type CheckinReply, type CheckinStatus, signinRewardFor } from '../../../contract/money/checkin.ts'
import { REPAIR_COST } from '../../../contract/money/prices.ts'
import { loggedIn } from '../../guards/authentication.ts'
import { refusalBody } from '../../guards/refusal.ts'
import { paidWork } from '../../money/paidWork.ts'
import type { Service } from '../../service.ts'
import { localDay } from '../../store/localTime.ts'
import { checkins } from '../../store/money/checkins.ts'
import { DAY_MS } from '../../time.ts'

/** Dates are read as UTC, where every day has the same length. */
const daysFrom = (day: string, to: string) => (Date.parse(to) - Date.parse(day)) / DAY_MS

/**
 * The daily check-in. After one missed day the streak is broken: a repair keeps it and is that day's check-in. After
 * more missed days a new streak begins.
 */
function dailyCheckin(service: Service) {
  const days = service.store.use(checkins)
  const pay = paidWork(service)

  function statusOn(today: string, account: number): CheckinStatus {
    const last = days.latest(account, today)
    const gap = last ? daysFrom(last.day, today) : Infinity
    // A broken streak blocks the check-in, so a user who can't pay for the repair starts a new streak
    const isBroken = gap === 2 && pay.balance(account) >= REPAIR_COST
    return {
      checked_in_today: gap === 0,
      today_reward: last && gap === 0 ? last.reward : 0,
      streak: last && (gap <= 1 || isBroken) ? last.streak : 0,
      streak_broken: isBroken,
      can_repair: isBroken,
      repair_cost: REPAIR_COST,
    }
  }

  function record(account: number, day: string, before: CheckinStatus): CheckinReply {
    const streak = before.streak + 1
    const reward = signinRewardFor(streak)
    days.add(account, { day, streak, reward, is_repair: Number(before.streak_broken) })
    pay.give(account, reward, { category: 'checkin', note: `每日签到（第${streak}天）` })
    return { ok: true, success: true, reward, streak }
  }

  return {
    status: (account: number) => statusOn(localDay(service.now()), account),
    /** Call it within a transaction, like `repair`. */
    checkIn(account: number): CheckinReply {
      const today = localDay(service.now())
      const status = statusOn(today, account)
      if (status.checked_in_today) return refusalBody('今天已经签到过了')
      if (status.streak_broken) return { ...status, ...refusalBody('签到已中断，请先补签') }
      return record(account, today, status)
    },
    repair(account: number): CheckinReply {
      const today = localDay(service.now())
      const status = statusOn(today, account)
      if (!status.can_repair) return refusalBody('现在没有可以补签的记录')
      pay.charge(account, { price: REPAIR_COST, category: 'checkin', note: '补签' })
      return record(account, today, status)
    },
  }
}

export function checkin(service: Service) {
  const daily = dailyCheckin(service)
  const pay = paidWork(service)
  return new Hono<{ Variables: { account: number } }>()
    .get('/checkin-status', loggedIn, (c) => c.json(daily.status(c.get('account'))))
    .post('/checkin', loggedIn, (c) => pay.once(c, () => daily.checkIn(c.get('account'))))
    .post('/checkin-repair', loggedIn, (c) => pay.once(c, () => daily.repair(c.get('account'))))
}
