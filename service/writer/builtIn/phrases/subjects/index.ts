import { close } from './close.ts'
import { days } from './days.ts'
import { heavy } from './heavy.ts'
import { heavyLife, life } from './life.ts'
import type { Subject } from './subject.ts'

/** Of two that a message brings up, the first counts: what weighs more stands before what happens any day. */
export const subjects: Subject[] = [...heavy, ...heavyLife, ...close, ...life, ...days]
