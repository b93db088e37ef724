import type { Clause } from '../clauses.ts'
import type { Told } from './told.ts'

/** `about` is somebody else of whom the conversation speaks: of a clause without a subject, sad news are theirs, too. */
function isWhose({ whose, feeling }: Told, { isTheirs, who }: Clause, about: string | undefined): boolean {
  if (whose === 'anyones') return true
  if (whose === 'mine') return !isTheirs
  return isTheirs || (about !== undefined && !who && feeling === 'sad')
}

const isWhen = ({ time: wanted }: Told, { time }: Clause) =>
  !wanted || wanted === time || (wanted === 'ahead' && time === 'wished')

/** Whether a clause may tell this at all, whatever its words. */
export const mayTell = (clause: Clause, one: Told, about: string | undefined) =>
  (one.asks ?? clause.asks) === clause.asks &&
  (clause.asks || clause.who !== 'you') &&
  isWhose(one, clause, about) &&
  isWhen(one, clause)
