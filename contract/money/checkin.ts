import { fieldsOf, numberOf, optionalNumber } from '../fields.ts'

export interface CheckinStatus {
  checked_in_today: boolean
  /** What today's check-in granted; 0 before it. */
  today_reward: number
  streak: number
  streak_broken: boolean
  can_repair: boolean
  repair_cost?: number
}

/** The answer to a check-in or a repair. Readers differ in which flag they look at, so the service sets both. */
export interface CheckinReply {
  ok?: boolean
  success?: boolean
  reward?: number
  streak?: number
  error?: string
  /** On a refusal: the streak has to be repaired first. */
  streak_broken?: boolean
  can_repair?: boolean
  repair_cost?: number
}

/** The credits for the check-in on this day of a streak. */
export function signinRewardFor(day: number): number {
  if (day % 30 === 0) return 30
  return day % 7 === 0 ? 20 : 10
}

/** Undefined for a reply that is no status. */
export function checkinStatusOf(reply: unknown): CheckinStatus | undefined {
  const fields = fieldsOf(reply)
  if (!fields || fields.error) return
  return {
    checked_in_today: Boolean(fields.checked_in_today),
    today_reward: numberOf(fields.today_reward, 0),
    streak: numberOf(fields.streak, 0),
    streak_broken: Boolean(fields.streak_broken),
    can_repair: Boolean(fields.can_repair),
    repair_cost: optionalNumber(fields.repair_cost),
  }
}
