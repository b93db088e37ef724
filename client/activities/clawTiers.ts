/*
 * Opens the claw machines tier by tier: a tier is open once the pets of all lower tiers are
 * unlocked. An activity that isn't a claw machine has no tier and so counts as open.
 */
import { CLAW_TIERS, type ClawTier, tierOfMachine } from '../../contract/money/clawTiers.ts'
import type { ActivityItem } from '../../contract/play/activities.ts'
import { isPetUnlocked } from '../life/pet/petUnlocks.ts'

export const CLAW_TIER_PETS: Record<ClawTier, string> = {
  low: 'shuang',
  mid: 'chai',
  high: 'lin',
  myth: 'tai',
}
export const CLAW_TIER_NAMES: Record<ClawTier, string> = {
  low: '低级',
  mid: '中级',
  high: '高级',
  myth: '至臻',
}

export const clawTierOf = ({ id, type }: Pick<ActivityItem, 'id' | 'type'>) =>
  type === 'claw' ? tierOfMachine(id) : undefined

/**
 * Relies on `CLAW_TIERS` running from the lowest tier up.
 */
const tiersBelow = (tier?: ClawTier) => (tier ? CLAW_TIERS.slice(0, CLAW_TIERS.indexOf(tier)) : [])

export const clawTierOpen = (tier?: ClawTier) =>
  tiersBelow(tier).every((lower) => isPetUnlocked(CLAW_TIER_PETS[lower]))

/**
 * Names the tier directly below; where there is none, the text falls back to 'low'.
 */
export const lockedTierText = (tier?: ClawTier) =>
  `🔒 解锁${CLAW_TIER_NAMES[tiersBelow(tier).at(-1) ?? 'low']}桌宠后开放`
