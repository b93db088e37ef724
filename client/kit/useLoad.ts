import { ref, shallowRef } from 'vue'
import { useLatest } from './useLatest.ts'

/**
 * Something a screen loads, with its loading and failed states. Only the latest load counts, and a failed one leaves the
 * data as it was.
 */
export function useLoad<Data, Args extends unknown[]>(
  read: (...args: Args) => Promise<Data>,
  initial: NoInfer<Data>,
) {
  const data = shallowRef<Data>(initial)
  const isLoading = ref(false)
  /** What the latest load threw; undefined while all is well. */
  const failure = shallowRef<unknown>()
  const latest = useLatest()

  /** Never rejects. True when its answer is now in `data`. */
  async function load(...args: Args): Promise<boolean> {
    const isLatest = latest.begin()
    isLoading.value = true
    failure.value = undefined
    try {
      const answer = await read(...args)
      if (isLatest()) data.value = answer
      return isLatest()
    } catch (thrown) {
      if (isLatest()) failure.value = thrown ?? new Error('Load failed')
      return false
    } finally {
      if (isLatest()) isLoading.value = false
    }
  }

  return { data, isLoading, failure, load }
}
