import type { GroupProactiveRequest, GroupReplyRequest } from '../../../contract/chat/groupChat.ts'
import { recordOf, textsOf } from '../../../contract/fields.ts'
import { checked, queryOf } from '../../shell/requests/requestTable.ts'
import { sendOnce } from '../../shell/requests/send.ts'

/** Sent once and without a time limit: a signal of the caller's own lifts the usual one. */
function post(path: string, body: object, signal = new AbortController().signal, key?: string) {
  return sendOnce(
    ['makes', 'POST', `/api/groupchat/${path}`, body, key ? { 'Idempotency-Key': key } : {}],
    signal,
  )
}

const memoryOf = (agentId: string) => `/api/groupchat/agent_memory${queryOf({ agentId })}`

export const groupClient = {
  /** `key` is the same for every try of one message. */
  reply: (request: GroupReplyRequest, signal: AbortSignal, key?: string) =>
    post('stream', request, signal, key),
  proactive: (request: GroupProactiveRequest) => post('proactive', request),
  memories: checked(
    (reply) => textsOf(recordOf(reply).memories),
    (agentId: string) => ['GET', memoryOf(agentId)],
  ),
  clearMemories: checked(recordOf, (agentId: string) => ['sets', 'DELETE', memoryOf(agentId)]),
  forget: checked(recordOf, (agent_id: string, text: string, assistant_text: string) => [
    'makes',
    'POST',
    '/api/groupchat/agent_memory/remove',
    { agent_id, text, assistant_text },
  ]),
}
