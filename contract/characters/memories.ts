import { idOf, numberOf, optionalText, recordOf, textOf } from '../fields.ts'

/** How far a character may use the shared book, in display order. */
export const memoryAccessLevels = ['write', 'read', 'none'] as const
export type MemoryAccessLevel = (typeof memoryAccessLevels)[number]

/** An entry of a character's own book. */
export interface AgentMemory {
  id: string
  content: string
  date?: string
  created_at?: string
}

/** An entry of the book about the user that the characters share. */
export interface UserMemory extends AgentMemory {
  /** "manual" for the user's own, "legacy_shared" for older data, else written by a character or the system. */
  source_type?: string
  source_agent?: string
  source_agent_name?: string
  tag?: string
}

export interface MemoryRoleSummary {
  slug: string
  name: string
  avatar: string
  /** How many entries of the shared book it wrote. */
  remembered: number
  own_total: number
  recent_date?: string
}

export function memoryOf(value: unknown): UserMemory {
  const entry = recordOf(value)
  return {
    id: idOf(entry.id),
    content: textOf(entry.content),
    date: optionalText(entry.date),
    created_at: optionalText(entry.created_at),
    source_type: optionalText(entry.source_type),
    source_agent: optionalText(entry.source_agent),
    source_agent_name: optionalText(entry.source_agent_name),
    tag: optionalText(entry.tag),
  }
}

export function memoryRoleOf(value: unknown): MemoryRoleSummary | undefined {
  const role = recordOf(value)
  const slug = idOf(role.slug)
  if (!slug) return undefined
  return {
    slug,
    name: textOf(role.name),
    avatar: textOf(role.avatar),
    remembered: numberOf(role.remembered),
    own_total: numberOf(role.own_total),
    recent_date: optionalText(role.recent_date),
  }
}
