import { createMiddleware } from 'hono/factory'
import { bulkWork } from '../bulkWork.ts'
import type { Service } from '../service.ts'
import { accounts } from '../store/accounts/accounts.ts'
import type { AuthEnv } from './authentication.ts'
import { Refusal } from './refusal.ts'

/** Holds an account's writing requests back while its data is being restored or deleted. Reading goes on. */
export function waitForBulkWork({ store }: Service) {
  const bulk = store.use(bulkWork)
  return createMiddleware<AuthEnv>(async (c, next) => {
    const account = c.get('account')
    if (account !== undefined && c.req.method !== 'GET' && bulk.isRunning(account)) {
      await bulk.ended(account)
      if (!store.use(accounts).byId(account)) throw new Refusal(410, '账号已注销')
    }
    await next()
  })
}
