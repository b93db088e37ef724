import {
  type ContextGreetingRequest,
  type CopiedMessage,
  type PrivateChatRequest,
  type ProactiveCheckRequest,
  timeOfId,
} from '../../contract/chat/privateChat.ts'
import { recordOf, textOf, textsOf } from '../../contract/fields.ts'
import { at, checked, formOf, queryOf, slow } from '../shell/requests/requestTable.ts'
import { sendOnce } from '../shell/requests/send.ts'

/** No retries: these requests are made again at the next occasion anyway. */
const background = { ...slow, retries: 0 }

export const privateChatClient = {
  /** A streamed reply. The caller does the retries and ends a silent request through `signal`. */
  reply: (body: PrivateChatRequest, signal?: AbortSignal) =>
    sendOnce(['makes', 'POST', '/api/agent/private_chat', body], signal),

  /**
   * A device that has nothing asks for the `whole` chat. Else the service may leave out what lies before the time `from` if
   * its messages there have the same `sum` of ids.
   */
  history: checked(recordOf, (agentId: string, range: { whole?: 1; from?: number; sum?: number }) => [
    'GET',
    `/api/agent/history${queryOf({ agentId, ...range })}`,
  ]),
  importHistory: checked(
    recordOf,
    (agentId: string, messages: CopiedMessage[], removed_ids: number[], cleared: number) => [
      'makes',
      'POST',
      '/api/agent/history/import',
      // An older service knows them by their times
      { agentId, messages, removed: removed_ids.map(timeOfId), removed_ids, cleared },
    ],
  ),
  pushedMessages: checked(
    (reply) => reply,
    (agentId: string) => ['GET', at`/api/chat/${agentId}/history`],
  ),

  uploadImage: checked(
    (reply) => textOf(recordOf(reply).url),
    (agentId: string, file: File) => [
      'makes',
      'POST',
      `/api/agent/upload_image${queryOf({ agentId })}`,
      formOf('image', file),
    ],
    slow,
  ),

  memories: checked(
    (reply) => textsOf(recordOf(reply).memories),
    (agentId: string) => ['GET', `/api/agent/memory${queryOf({ agentId })}`],
  ),
  clearMemories: checked(recordOf, (agentId: string) => [
    'sets',
    'DELETE',
    `/api/agent/memory${queryOf({ agentId })}`,
  ]),
  forgetExchange: checked(recordOf, (agentId: string, text: string, assistant_text: string) => [
    'makes',
    'POST',
    '/api/agent/memory/remove',
    { agentId, text, assistant_text },
  ]),

  proactiveLine: checked(
    recordOf,
    (body: ProactiveCheckRequest) => ['makes', 'POST', '/api/agent/proactive', body],
    background,
  ),
  greeting: checked(
    recordOf,
    (body: ContextGreetingRequest) => ['makes', 'POST', '/api/agent/context-greeting', body],
    background,
  ),
  tellWeather: checked(recordOf, (weather: object) => ['sets', 'PUT', '/api/user/weather', weather]),
}
