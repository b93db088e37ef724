/*
 * Turns a running native counter into today's steps and the texts for them. The first successful
 * reading on a date stores the baseline and returns 0; later ones return the difference.
 */
import { recordOf } from '../../../../contract/fields.ts'
import { deviceStorage } from '../../../kit/storage.ts'
import { localDate } from '../../../kit/time.ts'
import { callNative } from '../../../shell/native/nativeBridge.ts'

const BASELINE_KEY = 'rerev_steps_base_v1'
export const STEP_GOAL = 10_000

function readCounter(): number | undefined {
  // An answer that isn't JSON ends in the catch, so a broken counter looks like a missing one.
  try {
    const { available, steps } = recordOf(JSON.parse(callNative('getStepCount') || '{}'))
    return available === true && typeof steps === 'number' ? steps : undefined
  } catch {
    return undefined
  }
}

/** The device counts on from day to day, so the day's first reading is the baseline. Undefined without a counter. */
export function readStepsToday(): number | undefined {
  const reading = readCounter()
  if (reading === undefined) return undefined
  const { date, total } = recordOf(deviceStorage.json(BASELINE_KEY))
  // A total of 5000 and a reading of 8200 give 3200. A reading below the total gives 0, not a
  // negative count.
  if (date === localDate() && typeof total === 'number') return Math.max(0, reading - total)
  deviceStorage.setJson(BASELINE_KEY, { date: localDate(), total: reading })
  return 0
}

/**
 * 2500 steps give 25; beyond the goal it stays at 100.
 */
export const stepPercent = (steps: number) => Math.min(100, Math.round((steps / STEP_GOAL) * 100))

export const stepLine = (steps: number, source: string) =>
  `${stepPercent(steps)}% · ${Math.round(steps * 0.04)} 千卡 · ${(steps / 1200).toFixed(2)} km · ${source}`
