import { deviceStorage } from '../../kit/storage.ts'
import { chatInfo } from '../stores/chatInfo.ts'
import { forgetUser } from '../stores/userStore.ts'

const accountKeys = [
  'zq_token',
  'zq_refresh',
  'zq_server_token',
  'mi-rel-token',
  'zq_username',
  'mi-rel-username',
  'zq_server_username',
  'zq_avatarUrl',
  'mi-rel-user-profile',
  'zq_user_profile',
  'mi_username',
  'zq_current_uid',
  'wx_my_agents',
  'rerev_my_voices',
  'rerev_my_voices_unreadable',
  'rerev_active_voice',
  'zq_credits_cache',
  'zq_credits_balance',
  'zq_chatBgImage',
  'life_last_agent',
]
const accountKeyBeginnings = ['life_generating_', 'zq_credits_cache_']

/** Responses cached for the next visit's first paint; that visit may be another user's. */
const answerKeys = [
  'rerev_home_skills_cache_v1',
  'zq_user_models',
  'zq_checkin_status',
  'me_checkin_cache_v1',
  'zq_credits_orders',
  'zq_credits_log',
]

/** Removes what this device keeps of the account. Chat histories and everything else that isn't named here stay. */
export function clearAccountLocalData() {
  const begun = deviceStorage
    .keys()
    .filter((key) => accountKeyBeginnings.some((beginning) => key.startsWith(beginning)))
  for (const key of [...accountKeys, ...answerKeys, ...begun]) deviceStorage.remove(key)
  window.__rerevHomeSkillsCache = undefined
}

/** Another account logs in while the page still holds the previous one's state. */
export async function forgetAccount() {
  clearAccountLocalData()
  const { agentStore } = await import('../stores/agentStore.ts')
  agentStore.reset()
  forgetUser()
  chatInfo.value = { name: '', slug: '', tools: {} }
  void window.__rerevRouter?.replace('/') // The open address may name a character of the former user
}
