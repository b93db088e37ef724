import { isLive } from '../app/liveTab.ts'
import { endRefusedLogin, readAuthToken } from './loginTokens.ts'
import { noteRead } from './noteRead.ts'
import { endAnswered } from './onceToday.ts'
import { isCloudService, isLocalService } from './serviceAddress.ts'
import { forgetUnanswered, isWrite, rememberUnanswered, writeKey } from './writeKeys.ts'

const HEAD_LIMIT = 25_000
const KEY_HEADER = 'Idempotency-Key'

/** The idempotency key, for a write to a service that supports it. A `Request` object already has its headers. */
function withWriteKey(url: string, init: RequestInit) {
  const isKeyed = isWrite(init) && (isLocalService(url) || isCloudService(url))
  if (!isKeyed) return { init, key: undefined }
  const headers = new Headers(init.headers)
  const key = headers.get(KEY_HEADER) ?? writeKey(url, init)
  headers.set(KEY_HEADER, key)
  return { init: { ...init, headers }, key }
}

/**
 * The request function of the whole page. The head of an answer has to come within 25 s, unless the caller brings an
 * abort signal of its own; a 401 that the sender doesn't handle itself ends the login.
 */
export function globalFetchPatch(platformFetch: typeof fetch): typeof fetch {
  return async (input, options = {}) => {
    if (!isLive()) return new Promise(() => {}) // The page is about to reload
    const request = input instanceof Request ? input : undefined
    const url = request?.url ?? new URL(input as string | URL, location.href).href
    const { init, key } = request ? { init: options, key: undefined } : withWriteKey(url, options)
    const token = readAuthToken()
    const controller = new AbortController()
    const timer = setTimeout(() => controller.abort(), HEAD_LIMIT)
    request?.signal.addEventListener('abort', () => controller.abort(request.signal.reason), { once: true })
    try {
      const response = await platformFetch(input, { ...init, signal: options.signal ?? controller.signal })
      if (key) {
        forgetUnanswered(url)
        endAnswered(key)
      }
      noteRead(url, init, response.status === 500 && 'HTTP 500')
      const isHandled = new Headers(options.headers ?? request?.headers).get('X-Rerev-Auth-Handled')
      if (response.status === 401 && !isHandled) endRefusedLogin(url, token)
      return response
    } catch (failure) {
      if (key) rememberUnanswered(url, options, key)
      const isWithdrawn = options.signal?.aborted && options.signal.reason?.name !== 'TimeoutError'
      if (!isWithdrawn) noteRead(url, init, failure)
      throw failure
    } finally {
      clearTimeout(timer)
    }
  }
}

export function installFetchGuard() {
  window.fetch = globalFetchPatch(window.fetch.bind(window))
}
