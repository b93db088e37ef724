/*
 * Makes the server requests of the group chats. Replies and proactive turns are posted once
 * through `post` and hand back what `sendOnce` gives, while the memory calls go through `checked`,
 * which pairs each request with the function that reads its answer.
 */
import type { GroupProactiveRequest, GroupReplyRequest } from '../../../contract/chat/groupChat.ts'
import { recordOf, textsOf } from '../../../contract/fields.ts'
import { checked, queryOf } from '../../shell/requests/requestTable.ts'
import { sendOnce } from '../../shell/requests/send.ts'
import type { Effect, Purchase } from '../../shell/requests/writeKeys.ts'

/** Sent once and without a time limit: a signal of the caller's own lifts the usual one. */
const post = (effect: Effect, path: string, body: object, signal = new AbortController().signal) =>
  sendOnce([effect, 'POST', `/api/groupchat/${path}`, body], signal)

/**
 * Reading and clearing share this address; only the method tells them apart.
 */
const memoryOf = (agentId: string) => `/api/groupchat/agent_memory${queryOf({ agentId })}`

export const groupClient = {
  reply: (asking: Purchase, request: GroupReplyRequest, signal: AbortSignal) =>
    post(asking, 'stream', request, signal),
  // Passes no signal, so `post` makes a fresh one that nothing aborts, whereas a reply ends when
  // its caller aborts.
  proactive: (request: GroupProactiveRequest) => post('makes', 'proactive', request),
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
