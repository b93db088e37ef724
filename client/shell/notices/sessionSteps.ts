/*
 * Offers `watchChatcard` to the shell as the session step named `entered`.
 */
import type { SessionSteps } from '../steps.ts'
import { watchChatcard } from './chatcard.ts'

export default { entered: watchChatcard } satisfies SessionSteps
