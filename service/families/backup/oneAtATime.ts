import { createMiddleware } from 'hono/factory'
import { Refusal } from '../../guards/refusal.ts'
import { accounts } from '../../store/accounts/accounts.ts'
import type { Store } from '../../store/store.ts'

/** Backup, restore, reset and deletion of one account wait for each other. Goes behind `loggedIn`, by `store.use`. */
export function oneAtATime(store: Store) {
  const queues = new Map<number, Promise<unknown>>()
  return createMiddleware<{ Variables: { account: number } }>(async (c, next) => {
    const account = c.get('account')
    const run = async (before?: Promise<unknown>) => {
      await before
      if (!store.use(accounts).byId(account)) throw new Refusal(410, '账号已注销')
      await next()
    }
    const turn = run(queues.get(account))
    const over = turn.catch(() => {})
    queues.set(account, over)
    await over
    if (queues.get(account) === over) queues.delete(account)
    await turn
  })
}
