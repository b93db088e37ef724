import { idFromTime } from '../../../contract/chat/privateChat.ts'
import { listOf, numberOf, optionalNumber, recordOf, textOf } from '../../../contract/fields.ts'
import { deviceStorage } from '../../kit/storage.ts'
import { privateChatKey } from '../../shell/stores/privateChats.ts'
import { type PrivateMessage, storedFormOf } from './privateMessage.ts'

type StoredMessage = ReturnType<typeof storedFormOf>

/**
 * Progressively smaller forms for a full storage. Times and cards are always kept: coins are credited under a message's
 * time.
 */
const reductions: ((message: StoredMessage) => StoredMessage)[] = [
  (message) => {
    const images = message.images?.filter((address) => !address.startsWith('data:'))
    return { ...message, images: images?.length ? images : undefined }
  },
  ({ star, ...message }) => ({ ...message, images: undefined, star: star && { ...star, cover: {} } }),
]

/** Words that the user took out of a reply to the message `after`, before the whole reply was there. */
interface RemovedWords {
  after: number
  words: string
}

/** What the user took out of the chat and the service hasn't heard of yet. */
interface Removals {
  /** The ids of single messages. */
  removed: number[]
  /** The chat was emptied of all messages up to this id; 0 when it wasn't. */
  cleared: number
  words: RemovedWords[]
}

function removedWordsOf(value: unknown): RemovedWords {
  const { after, words } = recordOf(value)
  return { after: numberOf(after), words: textOf(words) }
}

/** One agent's history on the device. */
export function historyStorage(agentId: string) {
  const key = privateChatKey(agentId)
  // Neither key uses the histories' prefix, since every key with that prefix is read as a chat
  const damagedKey = `rerev_damaged_chat_${agentId}` as const
  const removedKey = `rerev_removed_messages_${agentId}` as const

  return {
    text: () => deviceStorage.text(key),
    /** A stored value that isn't a list is copied aside, since the next save overwrites it. */
    parse(text: string | undefined): unknown[] {
      if (!text) return []
      try {
        const stored: unknown = JSON.parse(text)
        if (Array.isArray(stored)) return stored
      } catch {
        // Handled like any other value that is no list
      }
      deviceStorage.setText(damagedKey, text)
      return []
    },
    write(messages: PrivateMessage[]): 'whole' | 'reduced' | 'failed' {
      const stored = messages.map(storedFormOf)
      if (deviceStorage.setJson(key, stored)) return 'whole'
      return reductions.some((reduce) => deviceStorage.setJson(key, stored.map(reduce)))
        ? 'reduced'
        : 'failed'
    },
    erase: () => deviceStorage.remove(key),

    removals(): Removals {
      const stored = deviceStorage.json(removedKey)
      // An older version stored a list of times
      if (Array.isArray(stored))
        return { removed: listOf(stored, optionalNumber).map((ts) => idFromTime(ts)), cleared: 0, words: [] }
      const { removed, cleared, words } = recordOf(stored)
      return {
        removed: listOf(removed, optionalNumber),
        cleared: numberOf(cleared),
        words: listOf(words, removedWordsOf),
      }
    },
    setRemovals(removals: Removals) {
      const { removed, cleared, words } = removals
      if (removed.length || cleared || words.length) deviceStorage.setJson(removedKey, removals)
      else deviceStorage.remove(removedKey)
    },
  }
}
