import type { Store } from './store/store.ts'

/**
 * Restores and large deletions run as many short transactions, between which an account's data is incomplete. Whatever
 * would write on top of that state waits: the account's own writing requests, and the scheduler.
 */
export function bulkWork(_store: Store) {
  const running = new Map<number, Promise<unknown>>()

  return {
    isRunning: (account?: number) => (account === undefined ? running.size > 0 : running.has(account)),
    async ended(account: number) {
      while (running.has(account)) await running.get(account)
    },
    /** Begins once the account's earlier work has ended. */
    async run<Result>(account: number, work: () => Promise<Result>) {
      while (running.has(account)) await running.get(account)
      const result = work().finally(() => running.delete(account))
      running.set(account, Promise.allSettled([result]))
      return result
    },
  }
}
