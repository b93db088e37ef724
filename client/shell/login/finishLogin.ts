import { deviceStorage, tabStorage } from '../../kit/storage.ts'
import { checks } from '../../kit/unsaved.ts'
import { closePage } from '../app/liveTab.ts'
import { markOwner, NEW_LOGIN, ownsRecords } from '../app/recordOwner.ts'
import { forgetLogout } from '../app/serviceLogout.ts'
import { clearLoginPending } from '../app/storedLogin.ts'
import { saveAuthToken } from '../requests/loginTokens.ts'
import { cachedProfile } from '../stores/profileCache.ts'
import { readProfile } from './accountCalls.ts'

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
}

/** Every login method ends here. */
export async function finishLogin(login: NewLogin): Promise<LoggedIn> {
  const { token, phone, nickname = '', username = '' } = login
  const known = nickname || cachedNickname(phone)
  clearLoginPending()
  forgetLogout()
  deviceStorage.remove('zq_refresh') // The service keeps the refresh token; earlier versions had it here
  markOwner()
  const account = saveAuthToken(token, phone || username)
  if (!ownsRecords(account)) return startAnew(known || username || phone, phone)
  const name = known || (await profileName()) || username || phone || '用户'
  if (token) deviceStorage.setStamped('zq_username', name)
  return { username: name, phone: phone || name, token }
}

/** The page still holds another account's state. The next start changes the records too. */
function startAnew(name: string, phone: string) {
  deviceStorage.setStamped('zq_username', name)
  tabStorage.setText(NEW_LOGIN, phone || name)
  closePage()
  checks.clear() // What the former user typed is not for this one to keep
  history.replaceState(null, '', '#/') // The open address may name a character of the former user
  location.reload()
  return new Promise<never>(() => {})
}

function cachedNickname(phone: string): string {
  const cached = cachedProfile()
  return cached.phone === phone && typeof cached.nickname === 'string' ? cached.nickname : ''
}

async function profileName(): Promise<string> {
  try {
    const { success, profile } = await readProfile()
    return (success && (profile?.name || profile?.username)) || ''
  } catch {
    return '' // The login stands; the name follows with the start-up data
  }
}
