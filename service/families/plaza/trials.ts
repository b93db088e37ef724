import type { Agent } from '../../../contract/characters/agent.ts'
import { TRIAL_LINES, TRIAL_PREFIX } from '../../../contract/characters/plaza.ts'
import { Refusal } from '../../guards/refusal.ts'
import type { Service } from '../../service.ts'
import { plazaRoles } from '../../store/characters/plazaRoles.ts'
import { localDay } from '../../store/localTime.ts'
import { roleAccess } from './access.ts'

export interface TrialLine {
  /** The role as its author published it; nothing of it comes from the request. */
  agent: Agent
  /** For a line that got no reply. */
  giveBack: () => void
}

/** Counts one of the account's free lines with a role, or refuses. */
export function takeTrialLine(service: Service, account: number, agentId: string): TrialLine {
  if (!agentId.startsWith(TRIAL_PREFIX)) throw new Refusal(400, '只有广场上的角色可以试聊')
  const { id, listing, data } = roleAccess(service).visibleRole(agentId.slice(TRIAL_PREFIX.length), account)
  const roles = service.store.use(plazaRoles)
  const day = localDay(service.now())
  if (!roles.takeTrialLine(account, id, day, TRIAL_LINES)) throw new Refusal(429, '今日试聊已满，明天再来吧')
  return {
    agent: {
      ...data,
      id: agentId,
      name: listing.name,
      setting: data.setting || listing.intro,
      voice: null,
      image_sharing: 'off', // A trial shows text only
    },
    giveBack: () => roles.returnTrialLine(account, id, day),
  }
}
