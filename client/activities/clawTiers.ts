import type { ActivityItem } from '../../contract/activities.ts'
import { isPetUnlocked } from '../life/pet/petUnlocks.ts'

/** From the lowest to the highest, which is also the order in which their pets are unlocked. */
export const CLAW_TIERS = ['low', 'mid', 'high', 'myth'] as const
export type ClawTier = (typeof CLAW_TIERS)[number]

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

export function clawTierOf({ id, type }: Pick<ActivityItem, 'id' | 'type'>): ClawTier | undefined {
  if (type !== 'claw') return
  return CLAW_TIERS.findLast((tier) => id.includes(tier)) ?? 'low'
}

const tiersBelow = (tier?: ClawTier) => (tier ? CLAW_TIERS.slice(0, CLAW_TIERS.indexOf(tier)) : [])

export const clawTierOpen = (tier?: ClawTier) =>
  tiersBelow(tier).every((lower) => isPetUnlocked(CLAW_TIER_PETS[lower]))

export const lockedTierText = (tier?: ClawTier) =>
  `🔒 解锁${CLAW_TIER_NAMES[tiersBelow(tier).at(-1) ?? 'low']}桌宠后开放`
