/*
 * Wraps the memory requests in named calls that turn loose JSON into typed values. They go through
 * memoryJson, which throws on failure, so callers get either a usable reply or an Error with a
 * text for the user. Reads name just a method and a path, while writes start with sets for putting
 * a value in place or makes for adding and deleting.
 */
import { type MemoryAccessLevel, memoryOf, memoryRoleOf } from '../../../contract/characters/memories.ts'
import { type Fields, fieldsOf, listOf, numberOf, recordOf, textOf } from '../../../contract/fields.ts'
import { at, queryOf } from '../../shell/requests/requestTable.ts'
import { type RequestSpec, sendOnce } from '../../shell/requests/send.ts'

/** A character is named with a prefix, since its slug may be any word. */
export type SourceFilter = 'all' | 'me' | 'other' | `role:${string}`
export type AccessMap = Record<string, unknown>

export const roleFilter = (slug: string): SourceFilter => `role:${slug}`

async function memoryJson(...request: RequestSpec): Promise<Fields> {
  const response = await sendOnce(request)
  const reply = recordOf(await response.json().catch(() => undefined))
  // A reply can fail with a good status too, if its body says success false. The service's own
  // error text wins over the one built from the status.
  if (!response.ok || reply.success === false)
    throw new Error(textOf(reply.error) || `请求失败（${response.status}）`)
  return reply
}

function queryFor(filter: SourceFilter) {
  if (filter === 'other') return { source_type: 'legacy_shared' }
  // The prefix is cut once at the start, so role:me asks for a character whose slug is me, while
  // the plain filter me passes as it is.
  return filter === 'all' ? {} : { source_agent: filter.replace(/^role:/, '') }
}

const bookOf = ({ items, total }: Fields) => ({ items: listOf(items, memoryOf), total: numberOf(total) })

export const memoryClient = {
  // A missing or odd value counts as off, since just a real true is accepted.
  isAutomatic: async () => (await memoryJson('GET', '/api/user-memories/settings')).auto_memory === true,
  setAutomatic: (auto_memory: boolean) =>
    memoryJson('sets', 'PUT', '/api/user-memories/settings', { auto_memory }),
  access: async (): Promise<AccessMap> =>
    recordOf((await memoryJson('GET', '/api/user-memories/access')).access),
  // Gives undefined when the reply has no access map, and the caller then keeps the map it has.
  setAccess: async (slug: string, level: MemoryAccessLevel): Promise<AccessMap | undefined> =>
    fieldsOf(
      (await memoryJson('sets', 'PUT', '/api/user-memories/access', { access: { [slug]: level } })).access,
    ),
  roles: async () => listOf((await memoryJson('GET', '/api/agent-memories/summary')).roles, memoryRoleOf),
  shared: async (filter: SourceFilter) => {
    const reply = await memoryJson('GET', `/api/user-memories${queryOf({ limit: 300, ...queryFor(filter) })}`)
    return { ...bookOf(reply), bySource: recordOf(reply.by_source), isAutomatic: reply.auto_memory === true }
  },
  own: async (slug: string) =>
    bookOf(await memoryJson('GET', at`/api/agent-memories/${slug}/memories?limit=500`)),
  add: (content: string) =>
    memoryJson('makes', 'POST', '/api/user-memories', { content, category: 'general' }),
  change: (id: string, content: string) =>
    memoryJson('sets', 'PATCH', at`/api/user-memories/${id}`, { content }),
  removeShared: (id: string) => memoryJson('makes', 'DELETE', at`/api/user-memories/${id}`),
  // An entry in a character's own book is addressed by slug and id, a shared one by its id alone.
  removeOwn: (slug: string, id: string) =>
    memoryJson('makes', 'DELETE', at`/api/agent-memories/${slug}/memories/${id}`),
}
