import { computed, shallowReactive } from 'vue'
import { showToast } from '../notices/notices.ts'
import { failureText, isRefusal, Refusal } from './replies.ts'

/** A write with its busy mark: a second tap while it runs does nothing, and a failure is told to the user. */
export function useWrite() {
  const running = shallowReactive(new Set<unknown>())

  /**
   * True when the work was done: it didn't throw, and what it returned is no refusal. `failed` is the text to toast when
   * the service gave none, or a function that tells the user in its own way. Writes with different keys (the rows of a
   * list) may run side by side.
   */
  async function write(
    work: () => Promise<unknown>,
    failed: string | ((failure: unknown) => void),
    key?: unknown,
  ): Promise<boolean> {
    if (running.has(key)) return false
    running.add(key)
    try {
      const reply = await work()
      if (isRefusal(reply)) throw new Refusal(reply)
      return true
    } catch (failure) {
      if (typeof failed === 'string') showToast(failureText(failure, failed), 'error')
      else failed(failure)
      return false
    } finally {
      running.delete(key)
    }
  }

  return {
    write,
    isBusy: computed(() => running.size > 0),
    isBusyWith: (key: unknown) => running.has(key),
  }
}
