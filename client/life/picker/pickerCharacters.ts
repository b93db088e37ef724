import { type Fields, fieldsOf, idOf, listOf, recordOf, textOf } from '../../../contract/fields.ts'
import { firstCharacter } from '../../kit/firstCharacter.ts'
import { deviceStorage } from '../../kit/storage.ts'
import { at } from '../../shell/requests/requestTable.ts'
import { ask } from '../../shell/requests/send.ts'
import { isHiddenAgent } from '../../shell/stores/agentStore.ts'

export interface PickerCharacter {
  /** A skill's slug or an agent's id. */
  slug: string
  /** Its chat is the main one; an agent's is private. */
  isSkill?: boolean
  name: string
  avatarImage: string
  emoji: string
  /** What the private chat needs when the character is handed over to it. */
  chatTexts: Record<'chatBackground' | 'setting' | 'persona' | 'backstory', string>
}

export const DEFAULT_EMOJI = '🤖'

const read = (path: string) => ask(['GET', path]).catch(() => undefined)

/** The three places where characters are kept. One that can't be read counts as empty. */
export const characterSources = {
  skills: async () => listOf(await read('/api/skills'), fieldsOf),
  agents: async () => listOf(recordOf(await read('/api/agent/profile/list')).agents, fieldsOf),
  localAgents: () => listOf(deviceStorage.json('wx_my_agents'), fieldsOf),
}

const entryOf = (record: Fields, slug: string, avatarImage: string, emoji: string): PickerCharacter => ({
  slug,
  name: textOf(record.name) || slug,
  avatarImage,
  emoji,
  chatTexts: {
    chatBackground: textOf(record.chatBackground),
    setting: textOf(record.setting),
    persona: textOf(record.persona),
    backstory: textOf(record.backstory),
  },
})

function skillEntry(skill: Fields) {
  const slug = idOf(skill.slug)
  const avatar = textOf(skill.avatar)
  if (avatar === '__img__') return entryOf(skill, slug, at`/api/skills/${slug}/avatar`, '')
  return avatar === firstCharacter(avatar)
    ? entryOf(skill, slug, '', avatar)
    : entryOf(skill, slug, avatar, '')
}

function agentEntry(agent: Fields) {
  const picture = textOf(agent.avatarImage) || textOf(agent.avatar)
  return entryOf(agent, idOf(agent.id) || idOf(agent.slug), picture, textOf(agent.emoji) || DEFAULT_EMOJI)
}

function localEntry(agent: Fields) {
  const picture = textOf(agent.avatarImage)
  const loadable = /^(data:|http)/.test(picture) ? picture : ''
  return entryOf(agent, idOf(agent.id), loadable, textOf(agent.emoji) || DEFAULT_EMOJI)
}

/** Skills first, then the service's agents, then those that only this device knows. */
export async function loadPickerCharacters(): Promise<PickerCharacter[]> {
  const entries = [
    ...(await characterSources.skills()).map((skill) => ({ ...skillEntry(skill), isSkill: true })),
    ...(await characterSources.agents()).map(agentEntry),
    ...characterSources.localAgents().map(localEntry),
  ]
  return entries.filter(
    ({ slug }, index) =>
      slug && !isHiddenAgent(slug) && entries.findIndex((one) => one.slug === slug) === index,
  )
}
