import { idOf, recordOf, textOf } from '../fields.ts'

/** What a character can do in the background for a daily price, in display order. */
export const paidServiceKinds = ['moments', 'life', 'proactive'] as const
export type PaidServiceKind = (typeof paidServiceKinds)[number]

export interface PaidServiceItem {
  agent_id: string
  name: string
  /** False when the character is gone while its services still run. */
  exists: boolean
  services: Record<PaidServiceKind, boolean>
}

export interface ServiceSweep {
  closed: PaidServiceItem[]
  /** Local time, "2026-03-07 09:05:00". */
  at: string
}

export function paidServiceItemOf(value: unknown): PaidServiceItem | undefined {
  const { agent_id, name, exists, services } = recordOf(value)
  const id = idOf(agent_id)
  if (!id) return undefined
  const { moments, life, proactive } = recordOf(services)
  return {
    agent_id: id,
    name: textOf(name) || id,
    exists: exists !== false,
    services: { moments: Boolean(moments), life: Boolean(life), proactive: Boolean(proactive) },
  }
}
