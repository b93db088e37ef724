import { type DeviceKey, deviceStorage } from '../../kit/storage.ts'

/** A short-lived cache of service responses, each stored under `zq_` and its name. */
type NameOf<Key> = Key extends `zq_${infer Name}` ? Name : never
type AnswerName = NameOf<DeviceKey>
const keyOf = (name: AnswerName) => `zq_${name}` as const
const SHORT_MS = 30_000

/** The cached response, null when there is none or it is older than `maxAge` milliseconds. */
export const cacheGet = (name: AnswerName, maxAge = SHORT_MS): unknown =>
  deviceStorage.stamped(keyOf(name), maxAge)?.data ?? null

export const cachePut = (name: AnswerName, data: unknown) => deviceStorage.setStamped(keyOf(name), data)

export function cacheRemove(name: AnswerName) {
  if (name) deviceStorage.remove(keyOf(name))
}

/**
 * Returns the cached response at once and refreshes it in the background, passing the new one to `onFresh`. Without a
 * cached one, waits for the fetch.
 */
export async function cachedFetch<T>(
  name: AnswerName,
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
    () => {}, // The cached response stays
  )
  return kept as T
}
