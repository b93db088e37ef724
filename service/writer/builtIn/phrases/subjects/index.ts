import { close } from './close.ts'
import { days } from './days.ts'
import { heavy } from './heavy.ts'
import { heavyLife, life } from './life.ts'
import type { Subject } from './subject.ts'

/** When a message matches two, the first wins, so serious subjects come before everyday ones. */
export const subjects: Subject[] = [...heavy, ...heavyLife, ...close, ...life, ...days]
