import { type Agent, displayedAgent } from '../../../contract/characters/agent.ts'
import { agentStore } from '../../shell/stores/agentStore.ts'
import type { GroupChat, GroupMessage } from './groupRecord.ts'

/** A copy for showing; undefined when the agent was deleted. */
export function storedAgent(id: string | undefined): Agent | undefined {
  const agent = id && agentStore.getAgentById(id)
  return agent ? displayedAgent(agent) : undefined
}

/** In joining order, without those that were deleted. */
export const storedMembers = ({ memberIds }: GroupChat) => memberIds.flatMap((id) => storedAgent(id) ?? [])

export function shownName(id: string | undefined): string {
  const agent = storedAgent(id)
  return agent?.remark || agent?.name || ''
}

export const speakerName = ({ agentId, name = '' }: GroupMessage) => shownName(agentId) || name
