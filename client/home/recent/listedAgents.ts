import { watch } from 'vue'
import type { Agent } from '../../../contract/agent.ts'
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

/** Those that lists show as lines of their own. The others still have a face in their groups. */
export const listedAgents = (agents: Agent[]) => agents.filter(({ _rerev }) => !_rerev)
