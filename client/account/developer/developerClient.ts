/*
 * Holds the requests of the developer section. They differ in what the caller gets back: `unlock`
 * gives a judged reply, `topup` the bare response, whose status and body the caller reads itself,
 * and `diagnoseAvatars` the report as data. `lock` gives nothing and swallows its failure, so
 * nobody can wait for it.
 */
import type { ModelTestResult } from '../../../contract/account/settings.ts'
import { apiClient } from '../../shell/requests/apiClient.ts'
import { failureText, judgeReply } from '../../shell/requests/replies.ts'
import { json, once, queryOf, raw } from '../../shell/requests/requestTable.ts'
import { sendOnce } from '../../shell/requests/send.ts'
import type { ModelAccess } from './models.ts'

const login = once((account: string, password: string) => [
  'sets',
  'POST',
  '/api/developer/login',
  { account, password },
])

export const developerClient = {
  unlock: async (account: string, password: string) =>
    judgeReply(await login(account, password), '账号或密码错误'),
  /** If this request is lost, the service locks by itself after a while. */
  lock: () => void sendOnce(['sets', 'POST', '/api/developer/lock', {}]).catch(() => {}),
  // Picks the three fields by name, so that a whole model entry passed in doesn't send its other
  // fields along.
  testModel: ({ base_url, model_id, api_key }: ModelAccess) =>
    apiClient.testModel<ModelTestResult>({ base_url, model_id, api_key }),
  topup: raw((amount: number) => ['makes', 'POST', '/api/user/credits/topup', { amount }]),
  diagnoseAvatars: json((agent_id: string) => ['GET', `/api/moments/debug-avatar${queryOf({ agent_id })}`]),
}

export const reasonOf = (failure: unknown) => failureText(failure, '网络错误')
