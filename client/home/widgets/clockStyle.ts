/*
 * Reads the stored clock style and translates an older name to the current one at the same index,
 * so 'big' gives 'gradient'. Any other text, or none, gives 'minimal'.
 */
import { deviceStorage } from '../../kit/storage.ts'

export const CLOCK_STYLE_KEY = 'rerev_clock_style'

const styles = ['minimal', 'glass', 'gradient', 'inline', 'vintage'] as const
export type ClockStyle = (typeof styles)[number]

/** What earlier versions called the styles, in the same order. */
const olderNames = ['digital', 'weather', 'big', 'transparent', 'analog']

export function storedClockStyle(): ClockStyle {
  const stored = deviceStorage.text(CLOCK_STYLE_KEY)
  return styles.find((style, index) => stored === style || stored === olderNames[index]) ?? 'minimal'
}
