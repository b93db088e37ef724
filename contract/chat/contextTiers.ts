import { turnPrices } from '../money/prices.ts'

/** How many rounds of a conversation a character keeps in mind, and what a round costs; in display order. */
export const tierCatalogue = {
  free: { rounds: 10, price: turnPrices.free },
  standard: { rounds: 20, price: turnPrices.standard },
  advanced: { rounds: 40, price: turnPrices.advanced },
  pro: { rounds: 60, price: turnPrices.pro },
}

export type TierId = keyof typeof tierCatalogue

/** A character's key is a skill's slug, or "agent_" and an agent's id. */
export interface ContextTierConfig {
  default: string
  /** The characters that have a tier of their own. */
  current: Record<string, string>
  /** The rounds talked so far with each character. */
  rounds: Record<string, number>
  tiers: Record<string, { rounds: number; price: number }>
}
