import type { Store } from '../store.ts'
import { agents } from './agents.ts'
import { describeAgent, describeSkill, type StoredCharacter } from './characterRecord.ts'
import { characterRows, withoutAgentPrefix } from './characterRows.ts'
import { skills } from './skills.ts'

export type { StoredCharacter }

/** Skills and agents as one kind of thing, for every feature that names either. */
export function characters(store: Store) {
  const { change, touch, remove } = store.use(characterRows)
  const ownSkills = store.use(skills)
  const ownAgents = store.use(agents)

  return {
    /** `key` is a skill's slug, an agent's id or "agent_" + that id. A bare key that names both means the skill. */
    findCharacter(account: number, key: string): StoredCharacter | undefined {
      const skill = ownSkills.find(account, key)
      if (skill) return describeSkill(skill)
      const agent = ownAgents.row(account, key) ?? ownAgents.row(account, withoutAgentPrefix(key))
      return agent && describeAgent(agent)
    },
    /** For reading a character again after an `await`: undefined when it has been deleted meanwhile. */
    byId(id: number): StoredCharacter | undefined {
      const skill = ownSkills.byId(id)
      if (skill) return describeSkill(skill)
      const agent = ownAgents.byId(id)
      return agent && describeAgent(agent)
    },
    /** The skills in the order of their list, the official one included, then the agents, newest first. */
    list(account: number): StoredCharacter[] {
      const listed = ownSkills.list(account).map(describeSkill)
      const taken = new Set(listed.map(({ id }) => id))
      const others = ownAgents.rows(account).filter(({ id }) => !taken.has(id))
      return [...listed, ...others.map(describeAgent)]
    },
    change,
    touch,
    remove,
  }
}
