// What the cabinet and its host exchange.
import { numberOf, optionalText, recordOf } from '../../../contract/fields.ts'
import type { ActivityPrize } from '../draws/prizes.ts'

/** The codes of "claim" that aren't a prize index. */
export const REWARD_TAKEN = -2
export const CHUTE_EMPTIED = -3

export function clawConfigOf(value: unknown) {
  const { mode, cost, max_spins, guarantee, show_probability, theme, title } = recordOf(value)
  return {
    /** "target": the service names a toy to bring up. "auto": it decides the outcome at the play. */
    mode: optionalText(mode) ?? 'target',
    cost: numberOf(cost) || 5,
    max_spins: numberOf(max_spins),
    /** Plays until a fragment is certain. */
    guarantee: Math.max(0, numberOf(guarantee)),
    show_probability: show_probability !== false,
    theme: optionalText(theme),
    title: optionalText(title),
  }
}

type ClawConfig = ReturnType<typeof clawConfigOf>

export interface CabinetProps {
  prizes: ActivityPrize[]
  /** Credits for one coin. */
  cost: number
  /** -1 until they are known. */
  credits: number
  config: Partial<ClawConfig>
}

export interface CabinetEvents {
  (event: 'preview' | 'insufficient'): void
  (event: 'spin', mode: string): void
  (event: 'coin', count: number): void
  (event: 'claim', code: number, prize?: ActivityPrize): void
}
