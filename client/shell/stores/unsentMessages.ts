// Where the device keeps the messages to a skill character that the service may not have.
import { deviceStorage } from '../../kit/storage.ts'

const BEGINNING = 'rerev_unsent_'

export const unsentKey = (slug: string) => `${BEGINNING}${slug}` as const

/** They go with the chat, or with all chats. */
export function forgetUnsent(slug?: string) {
  const isGone = (key: string) => (slug === undefined ? key.startsWith(BEGINNING) : key === unsentKey(slug))
  for (const key of deviceStorage.keys().filter(isGone)) deviceStorage.remove(key)
}
