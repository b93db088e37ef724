import { type Agent, displayedAgent, type VoiceSetting } from '../../../contract/characters/agent.ts'
import {
  type ImageSharing,
  imageSharings,
  type SkillProfile,
  voiceOf,
} from '../../../contract/characters/skill.ts'
import { cutTo } from '../../text.ts'
import type { AgentRow } from './agents.ts'
import type { CharacterRow } from './characterRows.ts'
import type { StoredSkill } from './skills.ts'

/** A skill or an agent, with all that prompts and lists need. Texts that aren't set are empty. */
export interface StoredCharacter {
  /** What other tables reference; never used twice. */
  id: number
  account: number
  kind: 'skill' | 'agent'
  /** The slug of a skill or the bare id of an agent. */
  key: string
  name: string
  /** "男", "女", "其他" or empty. */
  gender: string
  age: number | null
  /** Who the character is, in one line. */
  occupation: string
  /** The whole description that a model follows. */
  persona: string
  memory: string
  /** How it speaks, in the user's words. */
  style: string
  boundaries: string
  impression: string
  appearance: string
  imageSharing: ImageSharing
  temperature: number
  /** 0 to 1: how readily it starts talking by itself. */
  talkativeness: number
  /** A picture's address, a text avatar such as an emoji, or empty. */
  avatar: string
  voice?: VoiceSetting
  isOfficial: boolean
  /** Null until the user has chosen. */
  autoRead: boolean | null
  /** Epoch microseconds: the last message that the user has seen, and the last one merged into the memory. */
  readUntil: number
  extractedUntil: number
  createdAt: number
  /** An agent's record as it was saved. */
  agent?: Agent
}

/** An agent's record is stored unchecked. Prompts and patterns get no more of it than a skill's form would accept. */
export const longestOf = { name: 100, occupation: 2000, persona: 200_000 }

const genders = new Map([
  ['male', '男'],
  ['female', '女'],
  ['other', '其他'],
])

const sharingOf = (value: unknown) => imageSharings.find((known) => known === value) ?? 'passive'
const numberUpTo = (most: number, value: unknown) =>
  typeof value === 'number' && value >= 0 && value <= most ? value : undefined

const common = (row: Omit<CharacterRow, 'key'>) => ({
  id: row.id,
  account: row.account_id,
  memory: row.memory,
  autoRead: row.auto_read === null ? null : row.auto_read === 1,
  readUntil: row.read_until,
  extractedUntil: row.extracted_until,
  createdAt: row.created_at,
})

export function describeSkill(row: StoredSkill): StoredCharacter {
  const { occupation, appearance } = JSON.parse(row.profile) as Partial<SkillProfile>
  return {
    kind: 'skill',
    key: row.slug,
    name: row.name || row.slug,
    gender: row.gender,
    age: row.age,
    occupation: occupation ?? '',
    persona: row.persona,
    style: row.style_tags,
    boundaries: row.boundaries,
    impression: row.impression,
    appearance: typeof appearance === 'string' ? appearance : '',
    imageSharing: sharingOf(row.image_sharing),
    temperature: row.temperature ?? 1,
    talkativeness: 0.5,
    avatar: row.avatar === '__img__' ? `/api/skills/${encodeURIComponent(row.slug)}/avatar` : row.avatar,
    voice: row.voice ? voiceOf(JSON.parse(row.voice)) : undefined,
    isOfficial: row.official === 1,
    // Last: members written after a leading spread make the object many times slower to build
    ...common(row),
  }
}

/** Some backstories are told to the user about the character, others to the character: only the text shows which. */
const isToldToUser = (backstory = '') => /[她他]/.test(backstory) && backstory.includes('你')
const readersNote = '（其中的“她”或“他”如果是你，“你”就是对方）'

export function describeAgent(row: AgentRow): StoredCharacter {
  const saved = JSON.parse(row.record) as Agent
  const agent = displayedAgent(saved)
  const years = /^(\d{1,6}) ?岁?$/.exec(agent.age?.trim() ?? '')?.[1]
  const sections = {
    // An age that is no plain number ("看起来十七八") reaches the model in the user's words
    年龄: years ? '' : agent.age,
    性格: agent.tags?.join('、'),
    外貌: agent.appearance,
    [`背景故事${isToldToUser(agent.backstory) ? readersNote : ''}`]: agent.backstory,
  }
  const details = Object.entries(sections).map(([title, text]) => text && `${title}：${text}`)
  const persona = [agent.setting || agent.intro || agent.description, ...details].filter(Boolean)
  return {
    kind: 'agent',
    key: row.key,
    name: cutTo(agent.name, longestOf.name) || row.key,
    gender: genders.get(agent.gender ?? '') ?? agent.gender ?? '',
    age: years ? Number(years) : null,
    occupation: cutTo(agent.identity ?? '', longestOf.occupation),
    persona: cutTo(persona.join('\n'), longestOf.persona),
    style: '',
    boundaries: '',
    impression: '',
    appearance: cutTo(agent.appearance ?? '', longestOf.persona),
    imageSharing: sharingOf(agent.image_sharing),
    temperature: numberUpTo(2, agent.temperature) ?? 0.7,
    talkativeness: numberUpTo(1, agent.talkativeness) ?? 0.5,
    avatar: agent.avatarImage || agent.avatar || agent.emoji || '',
    voice: voiceOf(agent.voice),
    isOfficial: false,
    agent: saved,
    ...common(row),
  }
}
