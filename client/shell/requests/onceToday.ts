import { newKey } from '../../kit/ids.ts'
import { localDate } from '../../kit/time.ts'

let day = ''
let key = ''

/**
 * The headers of what can be done once a day, such as a check-in, or a claim for each `task`. After a lost answer the next
 * tap gets that answer, but after midnight it is a new day's, and must not be taken for yesterday's.
 */
export function onceToday(task = '') {
  const today = localDate()
  if (day !== today) key = newKey('d-')
  day = today
  return { 'Idempotency-Key': key + task }
}

/** After an answer the next claim is a new one: where the service runs, the day may end before this device's does. */
export function endAnswered(answered: string) {
  if (answered.startsWith(key)) day = ''
}
