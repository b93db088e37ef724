import type { Clause } from '../clauses.ts'
import type { Told } from './told.ts'

/** `about` is somebody else of whom the conversation speaks: of a clause without a subject, sad news are theirs, too. */
function isWhose(
  { whose, feeling }: Told,
  { isTheirs, who, time }: Clause,
  about: string | undefined,
): boolean {
  if (whose === 'anyones') return true
  // "She would like the fish that I make" is her wish
  if (whose === 'mine') return !isTheirs && !(who === 'they' && time === 'wished')
  return isTheirs || (about !== undefined && !who && feeling === 'sad')
}

/** What is said to fresh news suits no old ones, and nobody is glad of what is still to come. */
function isWhen({ time: wanted, feeling }: Told, { time, asks }: Clause): boolean {
  if (wanted) return wanted === time || (wanted === 'ahead' && time === 'wished')
  if (asks) return true
  return time === 'once' ? feeling === 'sad' || feeling === 'plain' : time !== 'ahead' || feeling !== 'good'
}

/** Whether a clause may tell this at all, whatever its words. */
export const mayTell = (clause: Clause, one: Told, about: string | undefined) =>
  (one.asks ?? clause.asks) === clause.asks &&
  (clause.asks || clause.who !== 'you') &&
  isWhose(one, clause, about) &&
  isWhen(one, clause)
