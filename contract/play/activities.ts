// The activities of the cloud service, as it lists and describes them.
import { fieldsOf, idOf, listOf, numberOf, optionalText, textOf, textsOf } from '../fields.ts'

export interface TaskPlatform {
  key: string
  name: string
  /** How many views, reads or likes a post needs. */
  threshold: number | string
  metric?: string
  reward: number
}

export interface TaskConfig {
  /** Present only in a social-media task. */
  platforms?: TaskPlatform[]
  steps: string[]
  tiers: { key: string; reward: number }[]
  example_images: string[]
  rules: string[]
  disclaimer: string[]
  audit_note: string[]
  contact: string[]
  /** Submissions for each user and day; 0 when the task names no limit. */
  daily_limit: number
}

export interface ActivityItem {
  id: string
  /** "checkin", "task", "lottery", "grid", "claw" or "holiday". */
  type: string
  /** "published", "ended" or "draft". */
  status: string
  /** "upcoming" or "ended"; anything else means running. */
  time_status: string
  title: string
  description: string
  cover: string
  list_bg: string
  /** Local time, as "2026-03-07T09:05"; empty when open-ended. */
  startTime: string
  endTime: string
  participant_count: number
  /** Credits for one play of a claw machine. */
  cost: number
  images: string[]
  need_review: boolean
  task_config?: TaskConfig
}

export interface TaskSubmission {
  platform: string
  /** "pending", "approved" or "rejected". */
  status: string
  reward: number
  reject_reason: string
}

export interface HolidayConfig {
  bg_image?: string
  banner_image?: string
  greeting?: string
  /** "chatcard" pays days of free chat, anything else credits. */
  reward_type?: string
  reward_amount?: number
  shelf_days: number
  claim_limit: number
}

export interface HolidayState {
  activity: { id: string }
  config: HolidayConfig
  claim?: { can_claim: boolean; claimed_today: number; progress: string }
}

export type Rarity = 'common' | 'rare' | 'epic'

/** A prize of a wheel, a grid or a claw machine, as the service sends it. */
export interface SentPrize {
  name: string
  /** "credit", "chatcard", "chatcard_h", "fragment", "badge" or "none". */
  type: string
  /** Credits, days of a chat card or fragments, by the type. */
  amount?: number
  /** The length of a "chatcard_h". */
  hours?: number
  /** 0 to 1. */
  probability?: number
  rarity?: Rarity
  icon?: string
  color?: string
  image?: string
  quote?: string
  desc?: string
  /** The prize that a guaranteed draw gives. */
  guarantee?: boolean
  /** Stands in the place of the grid's button. */
  is_button?: boolean
}

export interface LotteryConfig {
  spin_cost: number
  /** Draws allowed to each user; 0 for no limit. */
  max_spins: number
  /** Every draw with this number gives the guarantee prize; 0 for none. */
  guarantee_spins: number
  show_probability: boolean
}

export interface GridConfig {
  cost: number
  max_spins: number
  rows?: number | string
  cols?: number | string
  active_color?: string
  background?: string
  button_text?: string
}

/** The reply to a draw of a wheel or a grid. */
export interface SpinResult {
  success: boolean
  error?: string
  prize_index?: number
  prize?: SentPrize
  /** This draw was the guaranteed one. */
  forced_guarantee?: boolean
}

/** The reply to a play of a claw machine, or to its dry run. */
export interface ClawPlayResult {
  success: boolean
  error?: string
  need_coins?: boolean
  mode?: string
  /** The prize whose toy the player is to bring up. */
  target_index?: number
  /** Only in mode "auto", which decides the outcome at the play. */
  won?: boolean
  prize?: SentPrize
  coins?: number
  /** Plays left until fragments are certain. */
  guarantee_count?: number
}

/** The reply to the claim for a delivered toy. */
export interface ClawClaimResult {
  success: boolean
  error?: string
  won?: boolean
  prize?: SentPrize
  fragment_gain?: number
}

export interface WinRecord {
  prize_name: string
  prize_type: string
  amount: number
  created_at: string
}

export const dailyLimitOf = (config?: Pick<TaskConfig, 'daily_limit'>) =>
  Math.max(1, config?.daily_limit || 3)

function platformOf(value: unknown): TaskPlatform | undefined {
  const fields = fieldsOf(value)
  if (!fields) return
  const { key, name, threshold, metric, reward } = fields
  return {
    key: idOf(key),
    name: textOf(name),
    threshold: idOf(threshold),
    metric: optionalText(metric),
    reward: numberOf(reward),
  }
}

function tierOf(value: unknown) {
  const fields = fieldsOf(value)
  return fields && { key: idOf(fields.key), reward: numberOf(fields.reward) }
}

function taskConfigOf(value: unknown): TaskConfig | undefined {
  const fields = fieldsOf(value)
  if (!fields) return
  return {
    platforms: Array.isArray(fields.platforms) ? listOf(fields.platforms, platformOf) : undefined,
    steps: textsOf(fields.steps),
    tiers: listOf(fields.tiers, tierOf),
    example_images: textsOf(fields.example_images),
    rules: textsOf(fields.rules),
    disclaimer: textsOf(fields.disclaimer),
    audit_note: textsOf(fields.audit_note),
    contact: textsOf(fields.contact),
    daily_limit: numberOf(fields.daily_limit),
  }
}

export function activityOf(value: unknown): ActivityItem | undefined {
  const fields = fieldsOf(value)
  const id = idOf(fields?.id)
  // The id becomes a path segment, and encoding doesn't stop dots from leading to another endpoint
  if (!fields || ['', '.', '..'].includes(id)) return
  return {
    id,
    type: textOf(fields.type),
    status: textOf(fields.status),
    time_status: textOf(fields.time_status),
    title: idOf(fields.title),
    description: textOf(fields.description),
    cover: textOf(fields.cover),
    list_bg: textOf(fields.list_bg),
    startTime: textOf(fields.startTime),
    endTime: textOf(fields.endTime),
    participant_count: numberOf(fields.participant_count),
    cost: numberOf(fields.cost),
    images: textsOf(fields.images),
    need_review: fields.need_review !== false,
    task_config: taskConfigOf(fields.task_config),
  }
}
