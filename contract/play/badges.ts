import { fieldsOf, idOf, listOf, numberOf, optionalNumber, optionalText, textOf } from '../fields.ts'

export interface Achievement {
  id: string
  name: string
  description: string
  category: string
  /** "global" for a badge of the account; any other is earned with a character. */
  scope: string
  hidden: boolean
  unlocked: boolean
  unlocked_at?: string
  /** Absent where no progress is shown. */
  progress_cur?: number
  progress_max: number
  /** Its parts are separated by " · ". */
  level_name: string
  /** The characters with whom it was collected, each an id or a name. */
  chars: string[]
}

export interface BadgeCounts {
  unlocked: number
  in_progress: number
  locked: number
}

export function achievementOf(value: unknown): Achievement | undefined {
  const fields = fieldsOf(value)
  if (!fields) return
  return {
    id: idOf(fields.id) ?? '',
    name: textOf(fields.name),
    description: textOf(fields.description),
    category: textOf(fields.category),
    scope: textOf(fields.scope),
    hidden: Boolean(fields.hidden),
    unlocked: Boolean(fields.unlocked),
    unlocked_at: optionalText(fields.unlocked_at),
    progress_cur: optionalNumber(fields.progress_cur),
    progress_max: numberOf(fields.progress_max, 0),
    level_name: textOf(fields.level_name),
    chars: listOf(fields.chars, (entry) => textOf(entry)),
  }
}

export const isBadgeInProgress = (badge: Achievement) =>
  !badge.unlocked && !badge.hidden && badge.progress_cur !== undefined && badge.progress_max > 1

export function countBadges(badges: Achievement[]): BadgeCounts {
  const unlocked = badges.filter((badge) => badge.unlocked).length
  const in_progress = badges.filter(isBadgeInProgress).length
  return { unlocked, in_progress, locked: badges.length - unlocked - in_progress }
}
