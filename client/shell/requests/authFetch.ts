import { showToast } from '../notices/notices.ts'
import { authHeaders, endRefusedLogin, readAuthToken, refreshAuthToken } from './loginTokens.ts'
import { noteRead } from './noteRead.ts'
import { isCloudService, isLocalService } from './serviceAddress.ts'

type Sent = Omit<RequestInit, 'headers'> & { headers?: Record<string, string> }

/** A write needs the key by which the service knows its repeats: the rows of `requestTable.ts` have one. */
export type RequestOptions = Sent &
  ({ method?: 'GET' | 'HEAD' } | { method: WriteMethod; headers: { 'Idempotency-Key': string } })
export type WriteMethod = 'POST' | 'PUT' | 'PATCH' | 'DELETE'

export interface FetchOptions {
  /** Milliseconds that each attempt may take until the head of the answer is there. */
  timeout?: number
  /** Further attempts after the first. */
  retries?: number
  /** No toasts at all. */
  silent?: boolean
  /** Try again, too, when the service says that it is busy. */
  retry429?: boolean
  /** Leave an expired token as it is. */
  noAuthRefresh?: boolean
}

const BACK_OFF = 1000

/** Adds the login token to requests for the cloud service, and to no others. */
export function withCloudAuth(url: unknown, init: Sent = {}): Sent {
  const token = readAuthToken()
  if (typeof url !== 'string' || !token || !isCloudService(url)) return init
  if (init.headers?.Authorization || init.headers?.authorization) return init
  return { ...init, headers: { ...init.headers, Authorization: `Bearer ${token}` } }
}

/** A delay that ends early when the caller aborts. */
function pause(ms: number, signal?: AbortSignal | null) {
  return new Promise<void>((resolve) => {
    const timer = setTimeout(resolve, ms)
    const stop = () => {
      clearTimeout(timer)
      resolve()
    }
    signal?.addEventListener('abort', stop, { once: true })
  })
}

async function saysExpired(response: Response) {
  const text = await response
    .clone()
    .text()
    .catch(() => '')
  return /token has expired/i.test(text)
}

/**
 * The request function of all screens: a time limit for each attempt, repeats with growing pauses, one refresh of an
 * expired token. Resolves with the last answer whatever its status; rejects when no attempt got an answer, and at once
 * when the caller's own signal aborts.
 */
export async function authFetch(
  url: string,
  init: RequestOptions = {},
  {
    timeout = 15_000,
    retries = 2,
    silent = false,
    retry429 = false,
    noAuthRefresh = false,
  }: FetchOptions = {},
): Promise<Response> {
  const say = silent ? () => {} : showToast
  const isOurs = isLocalService(url) || isCloudService(url)
  let mayRefresh = !noAuthRefresh
  /** Overrides any token in the caller's own headers. */
  let renewed: Record<string, string> = {}

  const send = (signal: AbortSignal) => {
    const options = withCloudAuth(url, init)
    const headers = { ...options.headers, ...renewed, 'X-Rerev-Auth-Handled': '1' }
    return fetch(url, { ...options, headers, signal })
  }

  const attempt = async (signal: AbortSignal) => {
    let token = readAuthToken()
    let response = await send(signal)
    if (response.status === 401 && isOurs && mayRefresh && (await saysExpired(response))) {
      mayRefresh = false
      if (await refreshAuthToken()) {
        token = readAuthToken()
        if (init.headers?.Authorization) renewed = authHeaders()
        response = await send(signal)
      }
    }
    if (response.status === 401) endRefusedLogin(url, token)
    if (response.status === 413) say('文件过大，最大 20MB', 'error')
    return response
  }

  for (let tried = 0; ; tried++) {
    const isLast = tried >= retries
    const controller = new AbortController()
    const timer = setTimeout(() => controller.abort(), timeout)
    // Still linked after the headers arrive, so that the caller can abort a streamed body
    init.signal?.addEventListener('abort', () => controller.abort(init.signal?.reason), { once: true })
    try {
      init.signal?.throwIfAborted()
      const response = await attempt(controller.signal)
      if (response.status !== 429 || !retry429 || isLast) return response
      say('网络繁忙，正在重试...', 'info')
    } catch (failure) {
      if (init.signal?.aborted) throw failure
      const isLate = controller.signal.aborted
      // The global guard sees a timeout as an abort by the caller, so the failure is recorded here
      if (isLate) noteRead(url, init, failure)
      if (isLast) {
        say(isLate ? '请求超时，请检查网络' : '请求失败，请稍后重试', 'error')
        throw failure
      }
      say(isLate ? '连接超时，正在重试...' : '网络异常，正在重试...', 'info')
    } finally {
      clearTimeout(timer)
    }
    await pause((tried + 1) * BACK_OFF, init.signal)
  }
}
