import { jsonPost } from '../../kit/jsonPost.ts'
import { cloudServiceBase } from '../../shell/config.ts'
import { authFetch } from '../../shell/requests/authFetch.ts'

/** Counts a message for the daily tasks. */
export function reportChat() {
  if (!cloudServiceBase) return
  const address = `${cloudServiceBase}/api/activities/chat-report`
  authFetch(address, jsonPost({}), { retries: 0, silent: true }).catch(() => {}) // Nobody waits for it
}
