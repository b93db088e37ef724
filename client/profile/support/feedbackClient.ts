import { type FeedbackSubmission, feedbackItemOf } from '../../../contract/account/feedback.ts'
import { listOf, numberOf, recordOf } from '../../../contract/fields.ts'
import { once } from '../../shell/requests/requestTable.ts'
import { sendOnce } from '../../shell/requests/send.ts'

const feedbackClient = {
  mine: once(() => ['GET', '/api/feedback/my']),
  unread: once(() => ['GET', '/api/feedback/unread']),
  markRead: once(() => ['sets', 'POST', '/api/feedback/read', {}]),
}

/** Rejects only when no answer came. */
export async function sendFeedback(submission: FeedbackSubmission) {
  const response = await sendOnce(['makes', 'POST', '/api/feedback', submission])
  const reply = recordOf(await response.json().catch(() => undefined))
  return { isAccepted: response.ok && reply.success !== false, reply }
}

/** Undefined when the list can't be read. */
export async function fetchOwnFeedback() {
  const { items } = recordOf(await feedbackClient.mine().catch(() => undefined))
  return Array.isArray(items) ? listOf(items, feedbackItemOf) : undefined
}

/** The replies that the user hasn't seen; 0 when that can't be read. */
export const countUnreadReplies = async () =>
  numberOf(recordOf(await feedbackClient.unread().catch(() => undefined)).unread, 0)

/** After a failure the replies stay unread until the next visit. */
export const markRepliesRead = () => feedbackClient.markRead().catch(() => {})
