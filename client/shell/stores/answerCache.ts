import { deviceStorage } from '../../kit/storage.ts'

/** A short-lived cache of service responses, each stored under `zq_` and its name. */
const keyOf = (name: string) => `zq_${name}`
const SHORT_MS = 30_000

/** The kept answer, null when there is none or it is older than `maxAge` milliseconds. */
export const cacheGet = (name: string, maxAge = SHORT_MS): unknown =>
  deviceStorage.stamped(keyOf(name), maxAge)?.data ?? null

export const cachePut = (name: string, data: unknown) => deviceStorage.setStamped(keyOf(name), data)

export function cacheRemove(name: string) {
  if (name) deviceStorage.remove(keyOf(name))
}

/**
 * The kept answer at once, while a fresh one is fetched in the back and handed to `onFresh`; without a kept one the
 * caller waits.
 */
export async function cachedFetch<T>(
  name: string,
  fetcher: () => Promise<T>,
  maxAge = SHORT_MS,
  onFresh?: (value: T) => void,
): Promise<T> {
  const kept = cacheGet(name, maxAge)
  if (kept === null) {
    const value = await fetcher()
    if (value !== null) cachePut(name, value)
    return value
  }
  void fetcher().then(
    (value) => {
      if (value === null) return
      cachePut(name, value)
      onFresh?.(value)
    },
    () => {}, // The kept answer stands
  )
  return kept as T
}
