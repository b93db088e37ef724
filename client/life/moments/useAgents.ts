/*
 * Keeps the list of characters that the page, the profile and the character view read together.
 * Changes replace the array, because a shallow ref doesn't notice a change inside it.
 */
import { shallowRef } from 'vue'
import { type MomentsAgent, momentsAgentOf } from '../../../contract/characters/moments.ts'
import { useLatest } from '../../kit/useLatest.ts'
import { findAgent } from './faces.ts'
import { momentsClient, passOver } from './momentsClient.ts'

/** The characters that all views of the page share. */
export function useAgents() {
  const list = shallowRef<MomentsAgent[]>([])
  const latest = useLatest()

  async function load() {
    const isLatest = latest.begin()
    const fresh = await momentsClient.agents().catch(passOver)
    if (fresh && isLatest()) list.value = fresh
  }

  // Leaves the list alone; a caller that wants the status shown passes it to `update`.
  async function readStatus(id: string) {
    const reply = await momentsClient.status(id).catch(passOver)
    return reply && momentsAgentOf(reply, id)
  }

  return {
    list,
    load,
    readStatus,
    find: (id: string) => findAgent(list.value, id),
    update(fresh: MomentsAgent) {
      // Fresh fields go over the old ones, and fields that the status lacks stay. A character that
      // isn't listed isn't added.
      list.value = list.value.map((one) => (one.agent_id === fresh.agent_id ? { ...one, ...fresh } : one))
    },
    addIfMissing(agent: MomentsAgent) {
      if (!findAgent(list.value, agent.agent_id)) list.value = [...list.value, agent]
    },
  }
}

export type Agents = ReturnType<typeof useAgents>
