import { shallowRef } from 'vue'

/** One write at a time: further calls are ignored until it ends. `key` tells which of several buttons began it. */
export function useInFlight() {
  const running = shallowRef<{ key: unknown }>()

  async function run(work: () => Promise<unknown>, key?: unknown) {
    if (running.value) return
    running.value = { key }
    try {
      await work()
    } finally {
      running.value = undefined
    }
  }

  return {
    run,
    isBusy: () => running.value !== undefined,
    isBusyWith: (key: unknown) => running.value !== undefined && running.value.key === key,
  }
}
