import type { Service } from '../service.ts'
import { MINUTE_MS } from '../time.ts'
import { Refusal } from './refusal.ts'

/** At most `most` events for each key within any `span` milliseconds. Kept in memory: a restart forgets them. */
export function rateLimit({ now }: Pick<Service, 'now'>, most: number, span: number) {
  /** The times of each key's events; the key with the oldest last event comes first. */
  const events = new Map<string, number[]>()
  // Times in the future come from a clock that was set back since
  const isRecent = (at: number) => at > now() - span && at <= now()
  const recent = (key: string) => events.get(key)?.filter(isRecent) ?? []

  return {
    isReached: (key = '') => recent(key).length >= most,
    count(key = '') {
      const times = [...recent(key), now()]
      events.delete(key)
      events.set(key, times)
      for (const [oldKey, oldTimes] of events) {
        if (oldTimes.some(isRecent)) break
        events.delete(oldKey)
      }
    },
    takeBack: (key = '') => void events.get(key)?.pop(),
    clear: (key = '') => void events.delete(key),
  }
}

export type GuessLimit = ReturnType<typeof guessLimit>

/**
 * Slows down the guessing of a password or code: `tries` wrong ones for each key in ten minutes, and sixty a minute
 * over all keys, against one guess tried on many accounts. Make one for each kind of secret, outside the route.
 */
export function guessLimit(service: Pick<Service, 'now'>, tries = 10) {
  const ofKey = rateLimit(service, tries, 10 * MINUTE_MS)
  const ofAll = rateLimit(service, 60, MINUTE_MS)

  return {
    /**
     * What `check` answers; anything falsy, or an exception, is a wrong guess. Over the limit it refuses with 429
     * and doesn't check at all, so that even the right guess tells nothing.
     */
    async attempt<Result>(key: string, check: () => Result | Promise<Result>): Promise<Result> {
      if (ofKey.isReached(key) || ofAll.isReached()) throw new Refusal(429, '尝试次数过多，请稍后再试')
      // Counted first, or guesses sent side by side would all pass while the first is still being checked
      ofKey.count(key)
      ofAll.count()
      const result = await check()
      // Only this attempt is uncounted: otherwise one known code would allow ten more guesses each time
      if (result) {
        ofKey.takeBack(key)
        ofAll.takeBack()
      }
      return result
    },
    /** For a secret that was replaced: the guesses at the old one no longer count. */
    clear: (key: string) => ofKey.clear(key),
  }
}
