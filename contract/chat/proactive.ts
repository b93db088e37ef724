import { idOf, listOf, numberOf, oneOf, optionalNumber, recordOf, textOf } from '../fields.ts'

export interface ProactiveAgent {
  /** A skill's slug or an agent's id. */
  slug: string
  name: string
  /** A picture's address, "__img__" for a skill's uploaded picture, or anything else for none. */
  avatar: string
  enabled: boolean
  /** It sends nothing unasked, whatever its switch says. Undefined where the service keeps no blocks. */
  blocked?: boolean
  unreplied_count: number
  /** Hours; null before the first chat. */
  last_chat_ago: number | null
  persona_today: number
  reunion_today: number
}

export interface ProactiveStatus {
  global_enabled: boolean
  /** No messages from 23:00 to 08:00. */
  silent_night: boolean
  agents: ProactiveAgent[]
}

interface ProactiveSettings {
  global_enabled: boolean
  silent_night: boolean
  /** By slug. */
  agents: Record<string, boolean>
}

/** All that the page shows. With `changed` only this is saved, since another device may have changed the rest. */
export interface ProactiveSettingsUpdate extends ProactiveSettings {
  changed?: Partial<ProactiveSettings>
}

export interface ScheduledTask {
  id: string | number
  /** "HH:MM" */
  time: string
  content: string
  reason: string
  /** "pending" until it is sent, cancelled or skipped. */
  status: string
  user_added: boolean
}

export interface RecurringTask {
  id: string | number
  /** 0 is Monday, 6 is Sunday. */
  days: number[]
  time: string
  content: string
  /** By local date, "2026-03-07". */
  today_sent: Record<string, unknown>
}

function proactiveAgentOf(value: unknown): ProactiveAgent | undefined {
  const record = recordOf(value)
  const slug = idOf(record.slug)
  if (!slug) return
  return {
    slug,
    name: textOf(record.name),
    avatar: textOf(record.avatar),
    enabled: record.enabled === true,
    blocked: oneOf(record.blocked, [true, false]),
    unreplied_count: numberOf(record.unreplied_count),
    last_chat_ago: optionalNumber(record.last_chat_ago) ?? null,
    persona_today: numberOf(record.persona_today),
    reunion_today: numberOf(record.reunion_today),
  }
}

export function proactiveStatusOf(value: unknown): ProactiveStatus {
  const { global_enabled, silent_night, agents } = recordOf(value)
  return {
    global_enabled: global_enabled !== false,
    silent_night: silent_night === true,
    agents: listOf(agents, proactiveAgentOf),
  }
}

const taskIdOf = (id: unknown) => (typeof id === 'number' ? id : textOf(id))

export function scheduledTaskOf(value: unknown): ScheduledTask {
  const { id, time, content, reason, status, user_added } = recordOf(value)
  return {
    id: taskIdOf(id),
    time: textOf(time),
    content: textOf(content),
    reason: textOf(reason),
    status: textOf(status),
    user_added: Boolean(user_added),
  }
}

export function recurringTaskOf(value: unknown): RecurringTask {
  const { id, days, time, content, today_sent } = recordOf(value)
  return {
    id: taskIdOf(id),
    days: listOf(days, optionalNumber),
    time: textOf(time),
    content: textOf(content),
    today_sent: recordOf(today_sent),
  }
}
