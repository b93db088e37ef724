/** How many rounds of a conversation a character keeps in mind, and what a round costs; in display order. */
export const tierCatalogue = {
  free: { rounds: 10, price: 2 },
  standard: { rounds: 20, price: 4 },
  advanced: { rounds: 40, price: 6 },
  pro: { rounds: 60, price: 8 },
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
