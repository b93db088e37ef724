// The claw machines come in tiers, each with a desk pet that is unlocked with fragments.

/** From the lowest to the highest, which is also the order in which their pets are unlocked. */
export const CLAW_TIERS = ['low', 'mid', 'high', 'myth'] as const
export type ClawTier = (typeof CLAW_TIERS)[number]

export const FRAGMENTS_PER_PET = 100

/** A machine's id names its tier; of several the highest counts. */
export const tierOfMachine = (id: string): ClawTier =>
  CLAW_TIERS.findLast((tier) => id.includes(tier)) ?? 'low'
