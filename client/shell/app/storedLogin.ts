import { deviceStorage } from '../../kit/storage.ts'
import { isTokenExpired, tokenUserId } from '../requests/loginTokens.ts'

const LOGIN_LIFE = 720 * 3600_000

interface StoredLogin {
  token: string
  /** The phone number or name that it was stored under. */
  name: string
  avatarUrl: string
}

/** Set while a login still lacks its password: its records are stored, but it doesn't count as logged in. */
const pendingKey = 'rerev_login_pending'

export const markLoginPending = () => deviceStorage.setText(pendingKey, '1')
export const clearLoginPending = () => deviceStorage.remove(pendingKey)
const isLoginPending = () => deviceStorage.text(pendingKey) !== undefined

function youngText(key: string) {
  const record = deviceStorage.stamped(key, LOGIN_LIFE)
  return typeof record?.data === 'string' && record.data ? { data: record.data, ts: record.ts } : undefined
}

/** The login that an earlier start left behind, "expired" when its token has run out. */
export function findStoredLogin(): StoredLogin | 'expired' | undefined {
  if (isLoginPending()) return undefined
  if (deviceStorage.stamped('zq_token') && !deviceStorage.stamped('zq_token', LOGIN_LIFE)) {
    for (const key of ['zq_token', 'zq_username', 'zq_avatarUrl']) deviceStorage.remove(key)
  }

  const own = youngText('zq_token')
  const server = youngText('zq_server_token')
  const winner = own && (!server || own.ts >= server.ts) ? own : server
  if (!winner) return undefined
  const token = winner.data
  const userId = tokenUserId(token)
  if (userId) deviceStorage.setText('zq_current_uid', userId)
  if (isTokenExpired(token)) return 'expired'

  const isOwn = winner === own
  if (own?.data !== token || server?.data !== token) {
    deviceStorage.setStamped(isOwn ? 'zq_server_token' : 'zq_token', token)
    const name = deviceStorage.text(isOwn ? 'zq_username' : 'zq_server_username')
    if (name) deviceStorage.setText(isOwn ? 'zq_server_username' : 'zq_username', name)
    if (own && server) deviceStorage.remove('zq_credits_balance')
  }

  const name = youngText('zq_username')?.data ?? youngText('zq_server_username')?.data
  const avatarUrl = deviceStorage.stamped('zq_avatarUrl')?.data
  return name ? { token, name, avatarUrl: typeof avatarUrl === 'string' ? avatarUrl : '' } : undefined
}
