/*
 * Brings skills, agents and starred favourites into one shape, so that a picker can list them
 * together, and finds the partner of an earlier session. `partnersOf` builds the merged list,
 * `partnersOfTab` narrows it to a tab, and `resumedPartner` looks a session's character up in it.
 * Type and id together identify a partner throughout, and hidden characters are kept out of both
 * the list and the resumed session.
 */
import type { Agent } from '../../../../contract/characters/agent.ts'
import type { Skill } from '../../../../contract/characters/skill.ts'
import { avatarOf } from '../../../characters/shared/skillAvatar.ts'
import { isHiddenAgent } from '../../../shell/stores/agentStore.ts'
import type { FavoriteEntry } from '../../../shell/stores/favourites.ts'
import type { MusicSessionState } from '../../../shell/stores/musicSession.ts'

export interface Partner {
  type: 'rerev' | 'agent'
  id: string
  name: string
  avatarImage: string
  emoji: string
}

export interface ListenPartner extends Partner {
  /**
   * The prefix keeps entries with equal ids apart: id 7 gives `rerev-7` for a skill and `agent-7`
   * for an agent.
   */
  key: string
  tag: string
  star: boolean
}

export type PartnerTab = 'all' | 'fav' | Partner['type']
type Identity = Pick<Partner, 'type' | 'id'>

/**
 * Without a second partner the types already differ, so its id is never read.
 */
export const isSamePartner = (one: Identity, other?: Identity) =>
  one.type === other?.type && one.id === other.id
/**
 * Only the `rerev` type is checked; an agent with the same id stays visible.
 */
const isHidden = ({ type, id }: Identity) => type === 'rerev' && isHiddenAgent(id)

function skillPartner({ slug, name, avatar, profile }: Skill): ListenPartner {
  const { picture, glyph } = avatarOf(slug, avatar)
  return {
    key: `rerev-${slug}`,
    type: 'rerev',
    id: slug,
    name: name || 'vu',
    avatarImage: picture,
    emoji: glyph,
    tag: profile.occupation || 'vu',
    star: false,
  }
}

const agentPartner = ({ id, name, avatarImage, emoji, identity }: Agent): ListenPartner => ({
  key: `agent-${id}`,
  type: 'agent',
  id,
  name: name || '智能体',
  avatarImage: avatarImage || '',
  emoji: emoji || '',
  tag: identity || '智能体',
  star: false,
})

const starredPartner = ({ type, id, name, avatarImage, emoji, avatar }: FavoriteEntry): ListenPartner => ({
  key: `fav-${type}-${id}`,
  type,
  id,
  name: name || '角色',
  avatarImage,
  emoji: emoji || avatar,
  tag: type === 'agent' ? '智能体' : 'vu',
  star: true,
})

/** Starred characters that neither list holds come first, the last starred on top. */
export function partnersOf(skills: Skill[], agents: Agent[], stars: FavoriteEntry[]) {
  // Both mappings make new objects, so setting `star` below leaves the given skills and agents
  // untouched.
  const partners = [...skills.map(skillPartner), ...agents.map(agentPartner)]
  for (const star of stars) {
    // A character already listed is only marked and keeps its place. An added one is found here
    // too, so a repeated star doesn't list it twice.
    const known = partners.find((partner) => isSamePartner(partner, star))
    if (known) known.star = true
    else partners.unshift(starredPartner(star))
  }
  // Filtering comes last so that it also covers the starred partners added above.
  return partners.filter((partner) => !isHidden(partner))
}

export const partnersOfTab = (partners: ListenPartner[], tab: PartnerTab) =>
  partners.filter(({ type, star }) => tab === 'all' || (tab === 'fav' ? star : type === tab))

/** The session's character, also when it has been deleted since. */
export function resumedPartner(session: MusicSessionState | null, partners: Partner[]): Partner | undefined {
  if (!session?.sourceId) return undefined
  // Made from the session alone, with defaults for what it lacks. The id becomes a string because
  // ids are compared strictly.
  const remembered: Partner = {
    type: session.sourceType || 'rerev',
    id: String(session.sourceId),
    name: session.sourceName || '角色',
    avatarImage: session.sourceAvatar || '',
    emoji: session.sourceEmoji || '',
  }
  // Needed besides the filter in `partnersOf`: a hidden character is missing from that list, and
  // the fallback below would bring it back.
  if (isHidden(remembered)) return undefined
  // The listed partner is preferred to the name and picture that the session remembers.
  return partners.find((partner) => isSamePartner(partner, remembered)) ?? remembered
}
