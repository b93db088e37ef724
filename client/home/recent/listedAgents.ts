import { watch } from 'vue'
import type { Agent } from '../../../contract/characters/agent.ts'
import { agentStore } from '../../shell/stores/agentStore.ts'

/** Resolves when the store's load has ended, also one that another screen began. */
export async function loadAgents(force: boolean) {
  await agentStore.loadAgents(force)
  if (!agentStore.loading) return
  await new Promise<void>((resolve) => {
    const stop = watch(
      () => agentStore.loading,
      (isLoading) => {
        if (isLoading) return
        stop()
        resolve()
      },
    )
  })
}

/** The agents that get a row in lists. The others still appear as members of their groups. */
export const listedAgents = (agents: Agent[]) => agents.filter(({ _rerev }) => !_rerev)
