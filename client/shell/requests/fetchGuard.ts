import { isLive } from '../app/liveTab.ts'
import { endRefusedLogin, readAuthToken } from './loginTokens.ts'
import { noteRead } from './noteRead.ts'

const HEAD_LIMIT = 25_000

/**
 * The request function of the whole page. The head of an answer has to come within 25 s, unless the caller brings an
 * abort signal of its own; a 401 that the sender doesn't handle itself ends the login.
 */
export function globalFetchPatch(platformFetch: typeof fetch): typeof fetch {
  return async (input, options = {}) => {
    if (!isLive()) return new Promise(() => {}) // The page is about to reload
    const request = input instanceof Request ? input : undefined
    const url = request?.url ?? new URL(input as string | URL, location.href).href
    const token = readAuthToken()
    const controller = new AbortController()
    const timer = setTimeout(() => controller.abort(), HEAD_LIMIT)
    request?.signal.addEventListener('abort', () => controller.abort(request.signal.reason), { once: true })
    try {
      const response = await platformFetch(input, { ...options, signal: options.signal ?? controller.signal })
      noteRead(url, options, response.status === 500 && 'HTTP 500')
      const isHandled = new Headers(options.headers ?? request?.headers).get('X-Rerev-Auth-Handled')
      if (response.status === 401 && !isHandled) endRefusedLogin(url, token)
      return response
    } catch (failure) {
      const isWithdrawn = options.signal?.aborted && options.signal.reason?.name !== 'TimeoutError'
      if (!isWithdrawn) noteRead(url, options, failure)
      throw failure
    } finally {
      clearTimeout(timer)
    }
  }
}

export function installFetchGuard() {
  window.fetch = globalFetchPatch(window.fetch.bind(window))
}
