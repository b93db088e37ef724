import { newKey } from '../../kit/ids.ts'
import { deviceStorage, tabStorage } from '../../kit/storage.ts'
import { isCloudService, isLocalService } from './serviceAddress.ts'

/** What the end of a login removes. `zq_current_uid` stays: the next refresh is compared with it. */
const authKeys = [
  'zq_token',
  'zq_refresh',
  'zq_server_token',
  'zq_username',
  'zq_server_username',
  'zq_avatarUrl',
  'zq_user_profile',
  'mi-rel-token',
  'mi-rel-username',
  'mi-rel-user-profile',
]

const EXPIRY_PAUSE = 1500
const EARLY_EXPIRY = 5000

function storedText(key: string): string {
  const data = deviceStorage.stamped(key)?.data
  return typeof data === 'string' ? data : ''
}

/** The access token of the stored login, empty when there is none. */
export const readAuthToken = () => storedText('zq_token')

/** The header for calls that name the account themselves; none without a login. */
export function authHeaders(): Record<string, string> {
  const token = storedText(deviceStorage.text('zq_token') === undefined ? 'zq_server_token' : 'zq_token')
  return token ? { Authorization: `Bearer ${token}` } : {}
}

/** Reads what a token says about itself. The service checks the signature; here it only spares useless requests. */
function payloadOf(token: string): { exp?: unknown; user_id?: unknown } {
  try {
    const letters = (token.split('.')[1] ?? '').replaceAll('-', '+').replaceAll('_', '/')
    const bytes = Uint8Array.from(atob(letters), (letter) => letter.charCodeAt(0))
    const payload: unknown = JSON.parse(new TextDecoder().decode(bytes))
    return typeof payload === 'object' && payload !== null ? payload : {}
  } catch {
    return {}
  }
}

export function isTokenExpired(token: string): boolean {
  const { exp } = payloadOf(token)
  return typeof exp === 'number' && exp !== 0 && exp * 1000 <= Date.now() + EARLY_EXPIRY
}

export function tokenUserId(token: string): string {
  const { user_id: id } = payloadOf(token)
  return (typeof id === 'number' && id !== 0) || typeof id === 'string' ? String(id) : ''
}

/** Keeps the login that a service answer brought; gives the user id of its token. */
export function saveAuthToken(token: string, username = ''): string {
  if (!token) return ''
  const id = tokenUserId(token)
  const ts = Date.now()
  const isStored =
    deviceStorage.setStamped('zq_token', token, ts) &&
    deviceStorage.setStamped('zq_server_token', token, ts) &&
    (!username ||
      (deviceStorage.setStamped('zq_username', username, ts) &&
        deviceStorage.setStamped('zq_server_username', username, ts))) &&
    (!id || deviceStorage.setText('zq_current_uid', id))
  if (isStored) {
    for (const key of ['zq_credits_balance', 'zq_user_profile', 'mi-rel-user-profile'])
      deviceStorage.remove(key)
  }
  return id
}

/** Asks for a new access token with the refresh token that the service holds; true when one was stored. */
export async function refreshAuthToken(): Promise<boolean> {
  const before = readAuthToken()
  try {
    const response = await fetch('/api/server/refresh', {
      method: 'POST',
      headers: { 'Content-Type': 'application/json', 'Idempotency-Key': newKey('w-') },
      body: '{}',
    })
    const { success, token } = (await response.json()) as { success?: unknown; token?: unknown }
    if (success !== true || typeof token !== 'string' || !token) return false
    if (before && !readAuthToken()) return false // Logged out meanwhile: don't log back in

    const current = deviceStorage.text('zq_current_uid')?.trim() ?? ''
    const fresh = tokenUserId(token)
    if (current && fresh !== current) {
      console.warn('[auth] refresh token uid mismatch, skip write', current, fresh)
      return false
    }
    if (!deviceStorage.setStamped('zq_token', token)) return false
    deviceStorage.setStamped('zq_server_token', token)
    if (fresh && !current) deviceStorage.setText('zq_current_uid', fresh)
    const username = storedText('zq_username')
    if (username) deviceStorage.setStamped('zq_username', username)
    return true
  } catch {
    return false
  }
}

export function clearAuthKeys() {
  for (const key of authKeys) deviceStorage.remove(key)
}

let isExpiring = false

/** Ends the stored login and tells the root component, once for all requests that fail together. */
function expireSession(reason = 'expired') {
  if (isExpiring) return
  isExpiring = true
  setTimeout(() => {
    isExpiring = false
  }, EXPIRY_PAUSE)
  clearAuthKeys()
  tabStorage.setText('rerev_login_reason', reason)
  window.dispatchEvent(new CustomEvent('rerev:auth-expired', { detail: { reason } }))
}

/** Account endpoints answer 401 to a wrong password, which says nothing about the login. */
export function isAuthUrl(url: string): boolean {
  return /\/api\/(server\/(login|register|send-code|one-key|refresh|email|password|logout)|auth|login|register)/i.test(
    url,
  )
}

/**
 * Ends the login after a 401, but only if it came from a service that knows the login and the token is still the one
 * that the request began with. Does nothing when nobody is logged in.
 */
export function endRefusedLogin(url: string, tokenThen: string) {
  if (isAuthUrl(url) || !(isLocalService(url) || isCloudService(url))) return
  if (tokenThen && tokenThen === readAuthToken()) expireSession('expired')
}
