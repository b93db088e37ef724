import { type Fields, fieldsOf, textOf } from '../../../contract/fields.ts'
import { loadGroups } from '../../agents/groups/groupStore.ts'
import { deviceStorage } from '../../kit/storage.ts'
import { privateChatKey } from '../../shell/stores/privateChats.ts'

/** A skill character as the lists of the home screen need it. */
export interface FriendRecord {
  slug: string
  name: string
  avatar: string
  last_msg: string
  updated_at: unknown
  unread: unknown
  unread_count: unknown
}

/** The characters of a received or stored list; empty for anything else. */
export function friendsOf(list: unknown): FriendRecord[] {
  if (!Array.isArray(list)) return []
  return list.flatMap((entry: unknown) => {
    const { slug, name, avatar, last_msg, updated_at, unread, unread_count } = fieldsOf(entry) ?? {}
    if (!textOf(slug)) return []
    return {
      slug: textOf(slug),
      name: textOf(name),
      avatar: textOf(avatar),
      last_msg: textOf(last_msg),
      updated_at,
      unread,
      unread_count,
    }
  })
}

/** A group chat as the lists of the home screen need it. Its chat keeps and writes the whole record. */
export interface GroupRecord {
  id: string
  name: string
  memberIds: string[]
  messages: unknown[]
  createdAt: unknown
  unread: unknown
  unread_count: unknown
}

export const readGroups = (): GroupRecord[] =>
  loadGroups().map((group) => ({ unread: undefined, unread_count: undefined, ...group }))

export function lastPrivateMessage(agentId: string): Fields | undefined {
  const stored = deviceStorage.json(privateChatKey(agentId))
  return Array.isArray(stored) ? fieldsOf(stored.at(-1)) : undefined
}
