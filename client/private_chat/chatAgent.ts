import type { LocationQuery } from 'vue-router'
import { type Agent, agentOf } from '../../contract/characters/agent.ts'
import { recordOf, textOf } from '../../contract/fields.ts'
import { deviceStorage, tabStorage } from '../kit/storage.ts'
import { agentStore } from '../shell/stores/agentStore.ts'
import { privateChatKey } from '../shell/stores/privateChats.ts'

/** The record that the opening screen has left; it is read once. */
function takeHandOff(): Agent | undefined {
  const record = tabStorage.json('pc_agent')
  if (record === undefined) return
  tabStorage.remove('pc_agent')
  return agentOf(record) ?? agentOf({ ...recordOf(record), id: recordOf(record).name })
}

/**
 * The agent that the route names, synchronously if it is already loaded. An unknown one becomes a stub while its chat is
 * stored, so that this can still be read; one that was deleted has none.
 */
export function resolveChatAgent(query: LocationQuery): Agent | Promise<Agent | undefined> | undefined {
  const aid = textOf(query.aid)
  const handed = takeHandOff()
  if (handed && (!aid || handed.id === aid)) return handed

  const id = aid || textOf(query.id) || textOf(query.agentId)
  const name = aid ? '' : textOf(query.name)
  if (!id && !name) return
  // Names aren't unique, so the id goes first
  const byName = () => agentStore.agents.find((agent) => name && agent.name === name)
  const avatar = textOf(query.avatar)
  const stub = {
    id: id || name,
    name: name || id,
    emoji: textOf(query.emoji) || '?',
    avatarImage: avatar,
    avatar,
  }
  const known = id ? agentStore.getAgentById(id) : byName()
  const isGone = () => agentStore.loaded && deviceStorage.text(privateChatKey(stub.id)) === undefined
  return (
    known ?? agentStore.findAgent(stub.id).then((found) => found ?? byName() ?? (isGone() ? undefined : stub))
  )
}
