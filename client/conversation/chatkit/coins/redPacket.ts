import { formatTime } from '../../../kit/time.ts'
import type { StarCard, StarResult } from './starCard.ts'

type Random = () => number

const EVENING_PASSES = 50

const below = (limit: number, random: Random) => Math.floor(random() * limit)

/** Random shares of at least one coin that add up to `total`; never more shares than coins. */
export function splitRedPacket(total: number, wanted: number, random: Random = Math.random): number[] {
  const count = Math.min(wanted, Math.floor(total))
  if (count <= 1) return [total]
  const drawn = new Set<number>()
  while (drawn.size < count - 1) drawn.add(1 + below(Math.floor(total) - 1, random))
  const cuts = [...[...drawn].sort((a, b) => a - b), total]
  const shares = cuts.map((cut, place) => cut - (cuts[place - 1] ?? 0))

  for (let pass = 0; pass < EVENING_PASSES; pass++) {
    const taker = shares.findIndex((share, place) => place > 0 && shares.indexOf(share) === place)
    const largest = Math.max(...shares)
    if (taker < 0 || largest <= 1) break
    shares[shares.indexOf(largest)] = largest - 1
    shares[taker] = (shares[taker] ?? 0) + 1
  }
  return shares
}

/** Draws a group red packet: the winners in draw order, then the members who missed out. */
export function drawRedPacket(
  { amount = 0, count, members = [] }: StarCard,
  ts: number,
  random: Random = Math.random,
) {
  const shares = splitRedPacket(amount, Math.min(count || 1, members.length || 1), random)
  const left = [...members]
  const winners = shares.flatMap((share) =>
    left.splice(below(left.length, random), 1).map((mid) => ({ mid, amount: share, miss: false, ts })),
  )
  const results: StarResult[] = [...winners, ...left.map((mid) => ({ mid, amount: 0, miss: true, ts }))]
  return { results, count: shares.length }
}

/** Winners before those who missed out, larger amounts first. The first winner is the luckiest. */
export const claimList = (results: StarResult[]) =>
  results.toSorted((a, b) => Number(a.miss) - Number(b.miss) || b.amount - a.amount)

export const receiptAt = (now: number, random: Random = Math.random) => ({
  time: formatTime(now, 'YYYY 年 M 月 D 日 HH:mm'),
  orderNumber: formatTime(now, 'YYYYMMDDHHmm') + String(below(10_000, random)).padStart(4, '0'),
  date: formatTime(now, 'YYYY.M.D'),
})
