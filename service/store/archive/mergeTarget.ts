import type { Row } from './archivedTables.ts'

/**
 * Why a backup is restored: the user asked for the newest one, or for just this one, which then also brings back what was
 * forgotten since; or it comes along with the newest, in which the user may have deleted what this one has.
 */
export type Occasion = 'newest' | 'chosen' | 'along'

export interface MergeTarget {
  account: number
  /** The account's id where the backup was made. */
  archivedAccount: number
  origin: string
  /** The backup was made from this very account, so its ids are those of this store. */
  isOwn: boolean
  /** Whether the daily services of a character that is new here come back paused. */
  pausesServices: boolean
  occasion: Occasion
  /** When the user had things forgotten before the backup was made: what it still remembers was meant to stay. */
  forgottenBefore: Set<number>
  /** Whether the backup's state of a character replaces the one here. */
  isAhead(archived: Row, local: Row): boolean
  /** Whether the account was opened with this character, and has never been restored. */
  isSeed(character: Row): boolean
}

/** A row of the backup, and the row that stands for it here. */
export interface Placed {
  archived: Row
  local: Row
  /** The backup's version replaces the local one, also in the rows that reference this one. */
  wins: boolean
  /** All that belongs to the row comes from the backup: it is new here, or nothing of the user's was there before. */
  isReplaced: boolean
}
