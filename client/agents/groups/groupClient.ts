import { recordOf, textsOf } from '../../../contract/fields.ts'
import type { GroupProactiveRequest, GroupReplyRequest } from '../../../contract/groupChat.ts'
import { jsonPost } from '../../kit/jsonPost.ts'
import { checked, queryOf } from '../../shell/requests/requestTable.ts'

/** Sent once and without a time limit: a signal of the caller's own lifts the usual one. */
const post = (path: string, body: object, signal = new AbortController().signal) =>
  fetch(`/api/groupchat/${path}`, { ...jsonPost(body), signal })

const memoryOf = (agentId: string) => `/api/groupchat/agent_memory${queryOf({ agentId })}`

export const groupClient = {
  reply: (request: GroupReplyRequest, signal: AbortSignal) => post('stream', request, signal),
  proactive: (request: GroupProactiveRequest) => post('proactive', request),
  memories: checked(
    (reply) => textsOf(recordOf(reply).memories),
    (agentId: string) => ['GET', memoryOf(agentId)],
  ),
  clearMemories: checked(recordOf, (agentId: string) => ['DELETE', memoryOf(agentId)]),
  forget: checked(recordOf, (agent_id: string, text: string, assistant_text: string) => [
    'POST',
    '/api/groupchat/agent_memory/remove',
    { agent_id, text, assistant_text },
  ]),
}
