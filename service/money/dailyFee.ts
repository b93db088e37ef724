import type { PaidServiceKind } from '../../contract/money/paidServices.ts'
import { dailyPrices } from '../../contract/money/prices.ts'
import type { Service } from '../service.ts'
import { addDays, daysBetween, localDay } from '../store/localTime.ts'
import { charges } from './charges.ts'

/** `mostDays`: how many of the latest unpaid days are charged. Only a life makes up for days that it has missed. */
const terms: Record<PaidServiceKind, { noteFor: (name: string) => string; mostDays: number }> = {
  moments: { noteFor: (name) => `${name}的朋友圈`, mostDays: 1 },
  life: { noteFor: (name) => `${name}的生活`, mostDays: 3 },
  proactive: { noteFor: () => '主动消息', mostDays: 1 },
}

/** One character's use of a feature that is charged by the day. */
interface Subscription {
  account: number
  name: string
  /** The last day that was paid; empty before the first. */
  paidDay: string
  isFree?: boolean
}

/** The unpaid days up to today, oldest first. */
function daysDue(paidDay: string, today: string, mostDays: number) {
  const missed = paidDay ? daysBetween(paidDay, today) : 1
  // One day ahead can be a change of time zone; days further ahead come from a clock that was set wrong
  if (missed === 0 || missed === -1) return []
  const count = missed > 0 ? Math.min(missed, mostDays) : 1
  return Array.from({ length: count }, (_, place) => addDays(today, place + 1 - count))
}

/** Charges a character's moments, life or proactive messages: each day once, however often it is asked. */
export function dailyFee(service: Service, kind: PaidServiceKind) {
  const { charge } = charges(service)
  const { noteFor, mostDays } = terms[kind]

  /**
   * True when today is paid afterwards; false when the credits ran out before. `recordDay` stores each newly paid day,
   * in the transaction that charges it.
   */
  return ({ account, name, paidDay, isFree }: Subscription, recordDay: (day: string) => void) =>
    service.store.transaction(() => {
      const bill = { price: isFree ? 0 : dailyPrices[kind], category: kind, role: name, note: noteFor(name) }
      for (const day of daysDue(paidDay, localDay(service.now()), mostDays)) {
        if (!charge(account, bill)) return false
        recordDay(day)
      }
      return true
    })
}
