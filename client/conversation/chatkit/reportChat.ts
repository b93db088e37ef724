import { cloudServiceBase } from '../../shell/config.ts'
import { send } from '../../shell/requests/send.ts'

/** Counts a message for the daily tasks. */
export function reportChat() {
  if (!cloudServiceBase) return
  const address = `${cloudServiceBase}/api/activities/chat-report`
  send(['sets', 'POST', address, {}], { retries: 0 }).catch(() => {}) // Nobody waits for it
}
