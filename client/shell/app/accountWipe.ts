import { deviceStorage } from '../../kit/storage.ts'
import { loginRecords } from '../storedKeys/loginRecords.ts'
import { chatInfo } from '../stores/chatInfo.ts'
import { forgetUser } from '../stores/userStore.ts'

/** What the account made and the next one must not inherit. */
const inherited =
  /^(wx_my_agents|rerev_my_voices.*|rerev_active_voice|zq_chatBgImage|life_(last_agent|generating_.*))$/

const endsWithLogin = (key: string) =>
  Object.entries(loginRecords).some(
    ([listed, { owner }]) =>
      owner === 'login' && (listed.endsWith('*') ? key.startsWith(listed.slice(0, -1)) : key === listed),
  )

/** Removes what this device keeps of the login. */
export function clearAccountLocalData() {
  for (const key of deviceStorage.keys()) {
    if (endsWithLogin(key) || inherited.test(key)) deviceStorage.remove(key)
  }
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
