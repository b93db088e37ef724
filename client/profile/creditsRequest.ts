import { type Fields, textOf } from '../../contract/fields.ts'
import { checkinStatusOf } from '../../contract/money/checkin.ts'
import { deviceStorage } from '../kit/storage.ts'
import { withHeaders } from '../shell/requests/requestTable.ts'
import { askOnce, type RequestSpec, sendOnce } from '../shell/requests/send.ts'

/** For plain requests with the account's token. */
function withToken(request: RequestSpec): RequestSpec {
  const token = textOf(deviceStorage.stamped('zq_server_token')?.data)
  return token ? withHeaders(request, { Authorization: `Bearer ${token}` }) : request
}

/** The reply whatever its status; rejects when there is none, or it isn't JSON. */
export const creditsRequest = (...request: RequestSpec): Promise<Fields> => askOnce(...withToken(request))

export type CreditsApi = typeof creditsRequest

/** For loads, which keep what is shown when they fail: a failure reads as an empty reply. */
export const loadQuietly = (path: string) => creditsRequest('GET', path).catch((): Fields => ({}))

interface ServerLoginStatus {
  logged_in: boolean
  username: string
}

/** Counts as not logged in when the service doesn't answer. */
export async function fetchLoginStatus(): Promise<ServerLoginStatus> {
  const reply = await creditsRequest('GET', '/api/server/status').catch((failure) =>
    console.warn('检查服务器状态失败', failure),
  )
  return { logged_in: Boolean(reply?.logged_in), username: textOf(reply?.username) }
}

export const REFRESH_FAILED = '刷新失败，请稍后再试'

/** Undefined when the service gives no status. */
export async function fetchCheckinStatus() {
  try {
    const response = await sendOnce(withToken(['GET', '/api/afdian/checkin-status']))
    return response.ok ? checkinStatusOf(await response.json()) : undefined
  } catch (failure) {
    console.warn('加载签到状态失败', failure)
    return undefined
  }
}
