/*
 * Merges skill characters and agents into one list of choices of the same shape. The prefix on an
 * agent's key tells it from a slug. Hidden skills are removed while fetching; `characterChoices`
 * itself lists whatever it is given.
 */
import { type Agent, displayedAgent } from '../../../contract/characters/agent.ts'
import { listedSkillsOf, type Skill } from '../../../contract/characters/skill.ts'
import { apiClient } from '../../shell/requests/apiClient.ts'
import { at } from '../../shell/requests/requestTable.ts'
import { isHiddenAgent } from '../../shell/stores/agentStore.ts'

export const AGENT_PREFIX = 'agent_'

interface CharacterChoice {
  /** A skill character's slug, or the prefix and an agent's id. */
  key: string
  name: string
  /**
   * Empty when there is none. A skill with a picture has an empty glyph, whereas an agent has a
   * glyph in either case.
   */
  picture: string
  glyph: string
}

export const fetchShownSkills = async () =>
  listedSkillsOf(await apiClient.listSkills()).filter(({ slug }) => !isHiddenAgent(slug))

/** The skill characters, then the agents. */
export const characterChoices = (skills: Skill[], agents: Agent[]): CharacterChoice[] => [
  ...skills.map(({ slug, name, avatar }) => ({
    key: slug,
    name: name || slug,
    picture: avatar === '__img__' ? at`/api/skills/${slug}/avatar` : '',
    glyph: avatar === '__img__' ? '' : avatar,
  })),
  ...agents.map(displayedAgent).map(({ id, name, avatarImage, emoji }) => ({
    key: AGENT_PREFIX + id,
    name,
    picture: avatarImage ?? '',
    glyph: emoji || '🤖',
  })),
]
