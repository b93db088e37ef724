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
