import { musicSession } from './musicSession.ts'
import { forgetUnsent } from './unsentMessages.ts'

/** What only the device keeps of a talk goes with the chat of its character, or with all chats. */
export function forgetChat(character?: string) {
  forgetUnsent(character)
  musicSession.forgetChat(character)
}
