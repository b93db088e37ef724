// Where the device keeps the private chats, one record for each agent.
import { deviceStorage } from '../../kit/storage.ts'

const BEGINNING = 'rerev_private_chat_'

export const privateChatKey = (agentId: string) => `${BEGINNING}${agentId}` as const

/** The agents that have one. */
export const storedPrivateChats = () =>
  deviceStorage.keys().flatMap((key) => (key.startsWith(BEGINNING) ? [key.slice(BEGINNING.length)] : []))
