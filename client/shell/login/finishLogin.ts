import { deviceStorage } from '../../kit/storage.ts'
import { forgetAccount } from '../app/accountWipe.ts'
import { clearLoginPending } from '../app/storedLogin.ts'
import { saveAuthToken } from '../requests/loginTokens.ts'
import { cachedProfile } from '../stores/profileCache.ts'
import { askAccount } from './accountCalls.ts'
import { isOtherAccount } from './otherAccount.ts'

/** What the login page hands to the root. */
export interface LoggedIn {
  /** The name to show. */
  username: string
  /** What the user logged in with: a phone number or an e-mail address. */
  phone: string
  token: string
}

export interface NewLogin {
  token: string
  phone: string
  /** Typed by the user just now. */
  nickname?: string
  /** What the service called the account. */
  username?: string
  /** Whether another account takes over; determined while the previous login's records were still there. */
  isOther?: boolean
}

/** Every login method ends here. */
export async function finishLogin(login: NewLogin): Promise<LoggedIn> {
  const { token, phone, nickname = '', username = '' } = login
  if (login.isOther ?? isOtherAccount(token, [phone, nickname, username])) await forgetAccount()

  const known = nickname || cachedNickname(phone)
  clearLoginPending()
  deviceStorage.remove('zq_refresh') // The service keeps the refresh token; earlier versions had it here
  saveAuthToken(token, phone || username)
  const name = known || (await profileName()) || username || phone || '用户'
  if (token) deviceStorage.setStamped('zq_username', name)
  return { username: name, phone: phone || name, token }
}

function cachedNickname(phone: string): string {
  const cached = cachedProfile()
  return cached.phone === phone && typeof cached.nickname === 'string' ? cached.nickname : ''
}

async function profileName(): Promise<string> {
  try {
    const { success, profile } = await askAccount('profile')
    return (success && (profile?.name || profile?.username)) || ''
  } catch {
    return '' // The login stands; the name follows with the start-up data
  }
}
