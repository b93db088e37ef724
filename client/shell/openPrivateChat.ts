import type { Router } from 'vue-router'
import { tabStorage } from '../kit/storage.ts'

/** Any record that names one of the user's characters; the chat gets all of it. */
interface Named {
  id?: string | number
  agentId?: string | number
  slug?: string
  name?: string
  avatar?: unknown
  avatarImage?: unknown
  noGreet?: unknown
}

/** Opens the private chat with a character and hands the record over. False when there is nobody to open it with. */
export function openPrivateChat(router?: Router | null, agent?: Named | null): boolean {
  if (!router || !agent) return false
  const names = [agent.id, agent.agentId, agent.slug, agent.name]
  const id = names.map((name) => String(name ?? '').trim()).find(Boolean)
  if (!id) return false
  const { avatar, avatarImage } = agent
  tabStorage.setJson('pc_agent', {
    ...agent,
    id,
    avatar: avatar || avatarImage,
    avatarImage: avatarImage || avatar,
  })
  const query = agent.noGreet ? { aid: id, noGreet: '1' } : { aid: id }
  try {
    void router.push({ path: '/private-chat', query }).catch(() => {}) // Stay on this screen; the router has already shown the error
    return true
  } catch {
    return false
  }
}
