import type { AgentPageState } from '../agentPage.ts'

/** What the other tabs need of the open group chat. */
export interface OpenGroup {
  isMember: (agentId: string) => boolean
  /** Joins or leaves; does nothing while no group chat is open. */
  toggleMember: (agentId: string) => void
}

/** Sets up the group state that lives as long as the agents page, whichever tab is shown. */
export function provideGroupPage(_page: AgentPageState): OpenGroup {
  return { isMember: () => false, toggleMember: () => {} }
}
