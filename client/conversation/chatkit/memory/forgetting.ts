import { showToast } from '../../../shell/notices/notices.ts'
import { Refusal } from '../../../shell/requests/replies.ts'

/** Waits until characters have forgotten what was taken back, and says so when one of them may not have. */
export async function forgotten(...requests: Promise<unknown>[]) {
  const outcomes = await Promise.allSettled(requests)
  // A character that the service doesn't know has no memory there
  const isUnknown = (failure: unknown) => failure instanceof Refusal && failure.status === 404
  const mayRemember = outcomes.some((outcome) => outcome.status === 'rejected' && !isUnknown(outcome.reason))
  if (mayRemember) showToast('消息收回了，但 ta 可能还记得：服务没有收到', 'error')
}
