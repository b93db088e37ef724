/** What a line of the ledger was for; the credits pages have a label for each. */
export type CreditLedgerCategory =
  | 'chat'
  | 'chat_extra'
  | 'image'
  | 'tts'
  | 'tts_history'
  | 'voice_call'
  | 'image_gen'
  | 'life'
  | 'moments'
  | 'group'
  | 'group_image'
  | 'agent'
  | 'agent_image'
  | 'proactive'
  | 'gift'
  | 'voice_clone'
  | 'voice_slot'
  | 'voice_opt'
  | 'pet'
  | 'checkin'
  | 'topup'
  | 'invite'
  | 'game'
  | 'other'

export interface CreditLedgerEntry {
  category: CreditLedgerCategory
  /** The name of the character or feature. */
  role?: string
  desc: string
  /** Negative for spending. */
  amount: number
  /** The balance after this entry. */
  balance: number
  /** Local time, as "2026-03-07 09:05:00". */
  ts: string
}

export const CREDITS_PER_YUAN = 100
/** What one payment may come to, in yuan. */
export const topUpLimits = { least: 1, most: 500 }
/** The fixed packs in yuan; each is the product "tier" + its amount. */
export const packAmounts = [1, 6, 12, 18]

export const inviteRewards = { inviter: 30, invitee: 15 }
/** The first claim has to come within `days` of opening the account; the others may come at any time. */
export const newcomerGift = { credits: 50, claims: 7, days: 30 }
