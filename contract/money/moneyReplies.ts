// What the service answers about credits and star coins, where both sides or several screens read it.
import { numberOf, optionalNumber, recordOf, textOf } from '../fields.ts'

/** The answer of `GET /api/user/credits`. */
export interface CreditsBalance {
  success: boolean
  /** May be fractional. */
  credits: number
  /** All that ever came in. */
  topup: number
  /** Today's change. */
  daily: number
}

/** Undefined for an answer that tells no balance, such as a refusal. */
export function creditsBalanceOf(reply: unknown): CreditsBalance | undefined {
  const { success, error, credits, topup, daily } = recordOf(reply)
  const balance = optionalNumber(credits) ?? (success === true ? 0 : undefined)
  if (success === false || error || balance === undefined) return
  return { success: true, credits: balance, topup: numberOf(topup), daily: numberOf(daily) }
}

/** The answer of `POST /api/user/credits/deduct`, by which the desk pet is paid for. */
export interface DeductReply {
  ok: boolean
  error?: string
  /** What is left; absent when nothing could be read. */
  credits?: number
}

export function deductReplyOf(reply: unknown): DeductReply {
  const { ok, error, credits } = recordOf(reply)
  return { ok: Boolean(ok), error: textOf(error) || undefined, credits: optionalNumber(credits) }
}

export const TOO_FEW_CREDITS = '积分不足'

/** The refusal of paid work, with status 402 or 403: it costs `need` credits and `credits` are left. */
export interface Shortfall {
  error: string
  need: number
  credits: number
}

/** The refusal of a plaza download, with status 409, when the role costs more by now than the request names. */
export interface PriceChange {
  success: false
  error: string
  price: number
}

/** The refusal of a gift or an order that costs more coins than there are. */
export interface CoinShortfall {
  success: false
  error: string
  balance_coin: number
  /** The coins to exchange, and the credits that they cost. */
  need_coin: number
  need_credits: number
  /** The credits suffice, and the user has to agree first. */
  require_convert?: true
}
