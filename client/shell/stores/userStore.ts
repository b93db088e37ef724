import { reactive } from 'vue'
import { recordOf, textOf } from '../../../contract/fields.ts'
import { creditsBalanceOf } from '../../../contract/money/moneyReplies.ts'
import { authHeaders } from '../requests/loginTokens.ts'
import { ask, send } from '../requests/send.ts'
import { cachedFetch, cacheGet, cachePut, cacheRemove } from './answerCache.ts'

/** A language model as the service lists it, handed on unchanged. */
type LanguageModel = Record<string, unknown>

interface UserRecord {
  loggedIn: boolean
  /** The name to show; never a phone number. */
  username: string
  /** What the user logs in with: the phone number, else the e-mail address. */
  phone: string
  avatarUrl: string
  credits: number
  models: LanguageModel[]
  activeModelId: string
  token: string
}

/** What the device keeps of the profile, for screens that draw before the service has answered. */
interface ProfileCache {
  nickname: string
  /** What the user logs in with. */
  phone: string
  saved_at: number
  name?: string
  avatar?: string
}

const nobody = (): UserRecord => ({
  loggedIn: false,
  username: '',
  phone: '',
  avatarUrl: '',
  credits: 0,
  models: [],
  activeModelId: '',
  token: '',
})

/** Who is logged in. */
export const userStore = reactive(nobody())

/** The login for which a balance was read. */
let balanceOwner: string | undefined

/** False while `credits` is only the 0 that the store begins with. */
const hasBalance = () => userStore.credits !== 0 || balanceOwner === userStore.token

function takeBalance(credits: number | null) {
  if (credits === null) return
  userStore.credits = credits
  balanceOwner = userStore.token
}

/** At start-up the last known balance is shown, however old, until the service sends a newer one. */
export function restoreBalance() {
  const last = cacheGet('credits_balance', Infinity)
  if (typeof last === 'number') takeBalance(last)
}

const cacheProfile = (profile: Omit<ProfileCache, 'saved_at'>) =>
  cachePut('user_profile', { ...profile, saved_at: Date.now() })

/** Clears everything for the next user. An expired login clears less, since the same user usually returns. */
export const forgetUser = () => void Object.assign(userStore, nobody())

export const isPhoneNumber = (text: string) => /^\d{6,}$/.test(text.trim())

/** A web or data address as it is, else the uploaded picture's address, uncached; empty without a picture. */
export function userAvatarUrl(avatar: string): string {
  const address = avatar.trim()
  if (/^(https?:\/\/|data:image\/)/i.test(address)) return address
  return /^(__img__$|\/api\/user\/avatar)/.test(address) ? `/api/user/avatar?t=${Date.now()}` : ''
}

/** `identity` is what the user logged in with. */
export function setLoginState(loggedIn: boolean, identity = '', avatarUrl = '') {
  const name = identity.trim()
  userStore.loggedIn = loggedIn
  userStore.phone = name
  if (name && !isPhoneNumber(name)) {
    userStore.username = name
    if (loggedIn) cacheProfile({ nickname: name, phone: name })
  }
  if (avatarUrl) userStore.avatarUrl = avatarUrl

  const username = loggedIn ? identity : ''
  // Nobody waits for either
  send(['sets', 'POST', '/api/user/switch-account', { username }]).catch(() => {})
  if (username) send(['GET', '/api/user/key-status']).catch(() => {})
}

/** Loads the current user from the service. Null when the request failed. */
export async function loadStartupData(): Promise<Record<string, unknown> | null> {
  const asker = userStore.token
  try {
    const reply = recordOf(await ask(['GET', '/api/server/startup-data', undefined, authHeaders()]))
    if (!reply.logged_in) return reply
    const onDevice = await readLocalProfile()
    // Drop the responses if the login changed meanwhile
    if (asker === userStore.token) takeStartupData(reply, onDevice)
    return reply
  } catch {
    return null
  }
}

function takeStartupData(reply: Record<string, unknown>, onDevice: Record<string, unknown>) {
  userStore.loggedIn = true
  const loginName = trimmedText(reply.username)
  if (isPhoneNumber(loginName) || !userStore.phone) userStore.phone = loginName

  const profile = reply.profile ? recordOf(reply.profile) : undefined
  const avatar = trimmedText(onDevice.avatar) || trimmedText(profile?.avatar)
  userStore.avatarUrl = userAvatarUrl(avatar)

  if (profile) {
    const known = trimmedText(profile.nickname) || trimmedText(profile.name)
    const name = isPhoneNumber(known) ? '' : known
    const phone = trimmedText(profile.phone)
    userStore.username = name
    if (phone) userStore.phone = phone
    cacheProfile({ nickname: name, name, phone, avatar })
  } else if (loginName && !isPhoneNumber(loginName)) {
    userStore.username = loginName
  }

  if (typeof reply.credits === 'number' && !reply.error) {
    takeBalance(reply.credits)
    cachePut('credits_balance', reply.credits)
  }
}

async function readLocalProfile() {
  try {
    const response = await send(['GET', '/api/user/profile', undefined, authHeaders()])
    return response.ok ? recordOf(await response.json()) : {}
  } catch {
    return {}
  }
}

/** The balance, at most half a minute old; a newer one follows by itself. Called after every charge. */
export async function refreshCredits(): Promise<number> {
  takeBalance(await cachedFetch('credits_balance', fetchCredits, 30_000, takeBalance))
  return userStore.credits
}

/** The balance as the service has it now. */
export function reloadCredits(): Promise<number> {
  cacheRemove('credits_balance')
  return refreshCredits()
}

/** After a failure the balance known so far; null when there is none, so that no 0 is cached in its place. */
async function fetchCredits(): Promise<number | null> {
  const asker = userStore.token
  try {
    const response = await send(['GET', '/api/user/credits', undefined, authHeaders()])
    const balance = response.ok ? creditsBalanceOf(await response.json()) : undefined
    // A balance that comes after somebody else has logged in isn't theirs
    if (balance && asker === userStore.token) return balance.credits
  } catch {
    // Treated like a refusal
  }
  return hasBalance() ? userStore.credits : null
}

interface UserModels {
  models: LanguageModel[]
  activeId: string
}

export async function loadUserModels(): Promise<UserModels> {
  const take = ({ models, activeId }: UserModels) => {
    userStore.models = models
    userStore.activeModelId = activeId
  }
  const known = await cachedFetch('user_models', fetchModels, 60_000, take)
  take(known)
  return known
}

async function fetchModels(): Promise<UserModels> {
  const asker = userStore.token
  try {
    const response = await send(['GET', '/api/user/models'])
    const reply = recordOf(await response.json())
    if (response.ok && asker === userStore.token) {
      return {
        models: Array.isArray(reply.models) ? reply.models : [],
        activeId: trimmedText(reply.active_id),
      }
    }
  } catch {
    // The models known so far stay
  }
  return { models: userStore.models, activeId: userStore.activeModelId }
}

const trimmedText = (value: unknown) => textOf(value).trim()
