import { localDate, MINUTE_MS } from './time.ts'
import { useEvery } from './useEvery.ts'

/** A service whose clock is a little behind has begun the day by then, too. */
const today = () => localDate(Date.now() - MINUTE_MS)

/** Calls `begin` when a new day finds the screen still open: what was done "today" is to be done again. */
export function useNewDay(begin: () => void) {
  let day = today()
  useEvery(1000, () => {
    if (day === today()) return
    day = today()
    begin()
  })
}
