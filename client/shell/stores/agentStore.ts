import { reactive } from 'vue'
import { type Agent, agentOf } from '../../../contract/characters/agent.ts'
import { listedSkillsOf } from '../../../contract/characters/skill.ts'
import { recordOf, textsOf } from '../../../contract/fields.ts'
import { deviceStorage } from '../../kit/storage.ts'
import { ask, send } from '../requests/send.ts'
import type { Effect } from '../requests/writeKeys.ts'
import { favoritesStore } from './favourites.ts'
import { forgetChat } from './forgetChat.ts'
import { privateChatKey, storedPrivateChats } from './privateChats.ts'

/** Built-in characters that no list of agents shows. */
const hiddenAgentIds = ['zoririduv']

export const isHiddenAgent = (id: unknown) => typeof id === 'string' && hiddenAgentIds.includes(id)

/** Where earlier versions kept the agents: moved to the service when it has none of the user's, read when it can't be reached. */
const legacyKey = 'wx_my_agents'

/** What the service answers to a save or a delete; `status` is "ok" when it was done. */
interface AgentReply {
  status?: string
  error?: string
}

const state = reactive({
  agents: [] as Agent[],
  /** A list has come. */
  loaded: false,
  loading: false,
})

/** Incremented when the account changes, so that responses for the previous one are dropped. */
let owner = 0
/** The load that is under way, or the last one. */
let loadingList: Promise<unknown> = Promise.resolve()
let lastPatch: Promise<unknown> = Promise.resolve()

/** The user's own characters, as the service holds them. */
export const agentStore = Object.assign(state, {
  loadAgents,
  findAgent,
  saveAgent,
  patchAgent,
  deleteAgent,
  getAgentById: (id: string | number) => state.agents.find((agent) => agent.id === String(id)) ?? null,
  /** The list itself: it follows every change. */
  getAgents: () => state.agents,
  reset,
})

/** Answers at once with the list at hand when one has come (unless `force`) or is on its way. */
async function loadAgents(force = false): Promise<Agent[]> {
  if ((state.loaded && !force) || state.loading) return state.agents
  loadingList = loadList()
  await loadingList
  return state.agents
}

/** Waits for the list, which `loadAgents` doesn't while it is on its way. Null when there is no such agent. */
async function findAgent(id: string | number): Promise<Agent | null> {
  void loadAgents(!agentStore.getAgentById(id)) // The service may have got it since the last list
  await loadingList
  return agentStore.getAgentById(id)
}

async function loadList() {
  const asker = owner
  const isOutdated = () => asker !== owner
  state.loading = true
  try {
    const { agents, hasOwn } = await fetchAgents()
    if (isOutdated()) return
    if (hasOwn) show(agents)
    else await moveLegacyAgents(agents, isOutdated)
    void forgetDeleted(isOutdated).catch(() => {}) // Asked again with the next list
  } catch (failure) {
    console.error('agentStore: 加载智能体列表异常', failure)
    const legacy = state.loaded ? [] : legacyAgents() // The legacy list is older than any list from the service
    if (!isOutdated() && legacy.length > 0) show(legacy)
  } finally {
    if (!isOutdated()) state.loading = false
  }
}

/** Rejects unless a list came: an error taken for an empty list would make the agents vanish. */
async function fetchAgents() {
  const response = await send(['GET', '/api/agent/profile/list'])
  const { agents, only_starters } = recordOf(await response.json())
  if (!response.ok || !Array.isArray(agents)) throw new Error(`No list of agents (${response.status})`)
  return { agents: soundAgents(agents), hasOwn: agents.length > 0 && only_starters !== true }
}

/** `starters` are the agents that every account begins with. */
async function moveLegacyAgents(starters: Agent[], isOutdated: () => boolean) {
  const stored = legacyAgents().filter(({ id }) => !starters.some((starter) => starter.id === id))
  const { ended } = await askDeleted(stored.map(({ id }) => id))
  const legacy = stored.filter(({ id }) => !textsOf(ended).includes(id))
  const slugs = legacy.length > 0 ? await skillSlugs() : new Set<string>()
  if (isOutdated()) return
  const own = legacy.filter(({ id }) => !slugs.has(id))
  if (own.length < legacy.length) console.info('agentStore: 迁移时排除vu角色', legacy.length - own.length)
  show([...own, ...starters])
  if (own.length === 0) return

  console.info('agentStore: 迁移旧版智能体', own.length)
  for (const agent of own) {
    if (isOutdated()) return
    await post('makes', 'save', { agent }).catch(() => {}) // It stays in the old list
  }
  console.info('agentStore: 迁移完成')
}

async function skillSlugs(): Promise<Set<string>> {
  try {
    return new Set(listedSkillsOf(await ask(['GET', '/api/skills'])).map(({ slug }) => slug))
  } catch {
    return new Set()
  }
}

async function saveAgent(agent: Agent): Promise<AgentReply> {
  const saver = owner
  const reply = await post('makes', 'save', { agent }).catch((failure) => {
    console.error('agentStore: 保存智能体失败', failure)
    throw failure
  })
  if (reply.status === 'ok' && saver === owner) {
    const place = state.agents.findIndex(({ id }) => id === agent.id)
    if (place < 0) state.agents.unshift(agent)
    else state.agents[place] = agent
  }
  return reply
}

/**
 * Changes some fields of a stored agent, one change after another. A save replaces the stored record whole, so all of it
 * is sent; `changed` lets the service keep what another device has written into the other fields meanwhile, and refuse
 * when the agent has been deleted.
 */
function patchAgent(id: string | number, fields: Partial<Agent>): Promise<AgentReply> {
  const asker = owner
  const patch = async () => {
    const stored = await findAgent(id)
    if (!stored || asker !== owner)
      return { status: 'error', error: state.loaded ? '没有找到这个角色' : undefined }
    const agent = { ...stored, ...fields, id: stored.id }
    const reply = await post('sets', 'save', { agent, changed: Object.keys(fields) })
    const shown = agentStore.getAgentById(id)
    if (reply.status === 'ok' && asker === owner && shown)
      state.agents[state.agents.indexOf(shown)] = { ...shown, ...fields, id: shown.id }
    return reply
  }
  const done = lastPatch.then(patch)
  lastPatch = done.catch(() => {}) // The caller gets the rejection; the queue goes on
  return done
}

async function deleteAgent(id: string): Promise<AgentReply> {
  const listed = agentStore.getAgentById(id)
  const reply = await post('makes', 'delete', { agentId: id }).catch(async (failure) => {
    console.error('agentStore: 删除智能体失败', failure)
    await loadAgents(true)
    if (!listed || agentStore.getAgentById(id)) throw failure
    return { status: 'ok' } // Only the answer was lost
  })
  if (reply.status === 'ok') {
    fill(state.agents.filter((agent) => agent.id !== id))
    forgetAgent(id)
  }
  return reply
}

function forgetAgent(id: string) {
  // Its chat could still be opened from the home screen, and would charge for each reply
  deviceStorage.remove(privateChatKey(id))
  forgetChat(id)
  // Its favourite would open a chat that no longer exists
  if (favoritesStore.has('agent', id)) favoritesStore.remove('agent', id)
  const legacy = deviceStorage.json(legacyKey)
  if (Array.isArray(legacy))
    deviceStorage.setJson(
      legacyKey,
      legacy.filter((agent) => agentOf(agent)?.id !== id),
    )
}

/**
 * Of characters that the service doesn't list: which ones the user has deleted, and which ones have `ended` by that or by
 * a reset. None where the service doesn't know the question.
 */
export async function askDeleted(ids: string[]) {
  if (ids.length === 0) return {}
  const response = await send(['sets', 'POST', '/api/agent/profile/deleted', { ids }])
  if (response.status === 404) return {}
  if (!response.ok) throw new Error(`No answer about deleted agents (${response.status})`)
  return recordOf(await response.json())
}

/** What is here of agents that were deleted on another device, or that a restore has brought along, goes, too. */
async function forgetDeleted(isOutdated: () => boolean) {
  const known = [...storedPrivateChats(), ...legacyAgents().map(({ id }) => id)]
  const { deleted } = await askDeleted(known.filter((id) => !agentStore.getAgentById(id)))
  if (!isOutdated()) textsOf(deleted).forEach(forgetAgent)
}

async function post(effect: Effect, action: 'save' | 'delete', body: object): Promise<AgentReply> {
  return (await ask<AgentReply | null>([effect, 'POST', `/api/agent/profile/${action}`, body])) ?? {}
}

/** Another account has taken over. */
function reset() {
  owner++
  fill([])
  state.loaded = false
  state.loading = false
}

function show(agents: Agent[]) {
  fill(agents.filter(({ id, slug }) => !isHiddenAgent(id || slug)))
  state.loaded = true
}

/** In place, since screens hold the list itself. */
function fill(agents: Agent[]) {
  state.agents.splice(0, Infinity, ...agents)
}

const legacyAgents = () => {
  const stored = deviceStorage.json(legacyKey)
  return Array.isArray(stored) ? soundAgents(stored) : []
}

const soundAgents = (list: unknown[]) => list.map(agentOf).filter((agent) => agent !== undefined)
