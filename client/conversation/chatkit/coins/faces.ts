// Names and pictures in the opener, as the properties of an `Avatar`.
import { displayedAgent } from '../../../../contract/characters/agent.ts'
import { agentStore } from '../../../shell/stores/agentStore.ts'
import { userStore } from '../../../shell/stores/userStore.ts'

export function memberFace(id = '') {
  const stored = agentStore.getAgentById(id)
  const agent = stored ? displayedAgent(stored) : undefined
  return { name: agent?.name || '成员', picture: agent?.avatarImage || '', glyph: agent?.emoji || '🤖' }
}

export const ownFace = () => ({ name: userStore.username || '我', picture: userStore.avatarUrl })
