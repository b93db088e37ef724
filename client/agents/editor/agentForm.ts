import type { Agent } from '../../../contract/characters/agent.ts'
import { type Fields, optionalNumber, optionalText, textsOf } from '../../../contract/fields.ts'

export interface AgentForm {
  emoji: string
  avatarImage: string | null
  name: string
  gender: string
  identity: string
  age: string
  tags: string[]
  appearance: string
  backstory: string
  setting: string
  talkativeness: number
  image_sharing: string
}

export const longTexts = ['appearance', 'backstory', 'setting'] as const

const MOST_TAGS = 8
const PREVIEW_LENGTH = 100

export const genderOptions = [
  { value: 'male', label: '♂ 男' },
  { value: 'female', label: '♀ 女' },
  { value: 'other', label: '⚧ 其他' },
]

/** The form for an agent as `displayedAgent` gives it; without one, an empty form. */
export const formOf = (agent: Partial<Agent> = {}): AgentForm => ({
  emoji: agent.emoji || '👐',
  avatarImage: agent.avatarImage || null,
  name: agent.name ?? '',
  gender: agent.gender ?? '',
  identity: agent.identity ?? '',
  age: agent.age ?? '',
  tags: [...(agent.tags ?? [])],
  appearance: agent.appearance ?? '',
  backstory: agent.backstory ?? '',
  setting: agent.setting ?? '',
  talkativeness: optionalNumber(agent.talkativeness) ?? 0.5,
  image_sharing: agent.image_sharing || 'passive',
})

/** The first reason why the form can't be saved. */
export function problemOf({ name, gender, identity, setting }: AgentForm) {
  if (!name) return '请输入角色名称'
  if (name.length < 2) return '角色名称至少 2 个字符'
  if (!gender) return '请选择性别'
  if (!identity) return '请输入身份角色'
  if (!setting) return '请输入人物设定'
}

export function withTag(tags: string[], typed: string) {
  const tag = typed.trim()
  return tag && !tags.includes(tag) && tags.length < MOST_TAGS ? [...tags, tag] : tags
}

/** The fields that a generated persona fills; what it leaves empty stays as the user had it. */
export function fieldsFromPersona(persona: Fields): Partial<AgentForm> {
  const fields: Partial<AgentForm> = Array.isArray(persona.tags) ? { tags: textsOf(persona.tags) } : {}
  for (const field of ['name', 'gender', 'identity', 'setting', 'backstory', 'appearance'] as const) {
    const text = optionalText(persona[field])
    if (text) fields[field] = text
  }
  return fields
}

export const activityWord = (talkativeness: number) =>
  ['沉默', '偏安静', '适中', '偏活跃', '话痨'][Math.round(talkativeness * 4)] ?? '适中'

export function previewText({ appearance, backstory }: AgentForm) {
  const text = appearance || backstory || '填写角色信息后，这里将展示预览效果'
  return text.length > PREVIEW_LENGTH ? `${text.slice(0, PREVIEW_LENGTH)}…` : text
}

/** Where the editor leads when it closes: the route's `back`, else the page from which it was entered. */
export function closeTarget(back: unknown, enteredFrom: unknown) {
  const isWayOut = (path: unknown): path is string =>
    typeof path === 'string' && path.startsWith('/') && path !== '/agent?tab=create'
  const target = [[back].flat()[0], enteredFrom].find(isWayOut) ?? '/'
  return target === '/agent' || target.startsWith('/agent?tab=list') ? '/characters' : target
}
