import { fieldsOf } from '../../../contract/fields.ts'
import { deviceStorage } from '../../kit/storage.ts'
import { toMillis } from '../../kit/time.ts'
import { apiClient } from '../../shell/requests/apiClient.ts'
import { type FriendRecord, friendsOf } from './records.ts'

const CACHE_KEY = 'rerev_home_skills_cache_v1'

/** Longer lists would fill the storage of the device. */
const MOST_CACHED = 2_000_000

declare global {
  interface Window {
    /** The characters as the service listed them last. */
    __rerevHomeSkillsCache?: unknown
  }
}

/**
 * Asks for the skill characters and keeps the answer for the first paint of the next visit. Undefined when the service
 * refused: what is shown and kept stays then. Rejects without an answer.
 */
export async function loadFriends(): Promise<FriendRecord[] | undefined> {
  const answer = await apiClient.listSkills()
  const { data, error, success } = fieldsOf(answer) ?? {}
  if (error || success === false) return undefined
  const list = [answer, data].find(Array.isArray) ?? []
  window.__rerevHomeSkillsCache = list
  const text = JSON.stringify({ t: Date.now(), list })
  if (text.length < MOST_CACHED) deviceStorage.setText(CACHE_KEY, text)
  return friendsOf(list)
}

/** Everybody whom the service has listed since the start; empty before. */
export const listedFriends = () => friendsOf(window.__rerevHomeSkillsCache)

export function cachedFriends(): FriendRecord[] {
  const inMemory = listedFriends()
  if (inMemory.length > 0) return inMemory
  const stored = deviceStorage.json(CACHE_KEY)
  return friendsOf(Array.isArray(stored) ? stored : fieldsOf(stored)?.list)
}

/** When the last message of a conversation was written; 0 when unknown. */
export async function lastMessageTime(slug: string): Promise<number> {
  try {
    const response = await fetch(`/api/chat/${encodeURIComponent(slug)}/history?limit=1`)
    if (!response.ok) return 0
    const answer: unknown = await response.json()
    const { messages, history } = fieldsOf(answer) ?? {}
    const list: unknown[] = [answer, messages, history].find(Array.isArray) ?? []
    const { ts, timestamp } = fieldsOf(list.at(-1)) ?? {}
    return toMillis(ts || timestamp)
  } catch {
    return 0 // Fall back to the time in the list of characters
  }
}
