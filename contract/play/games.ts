import { idOf, recordOf, textOf } from '../fields.ts'

/** A game of the download catalogue. */
export interface GameEntry {
  id: string
  name: string
  desc: string
  /** The download's size, as a text to show. */
  size: string
  installed: boolean
  /** False for a game that needs the network. */
  offline: boolean
  cat: string
  /** Glyph and CSS background of its desktop icon. */
  emoji: string
  bg: string
}

/** Members that this client doesn't know pass through. */
export function gameEntryOf(value: unknown): GameEntry | undefined {
  const fields = recordOf(value)
  const id = idOf(fields.id)
  if (!id) return undefined
  return {
    ...fields,
    id,
    name: textOf(fields.name),
    desc: textOf(fields.desc),
    size: textOf(fields.size),
    installed: Boolean(fields.installed),
    offline: fields.offline !== false,
    cat: textOf(fields.cat),
    emoji: textOf(fields.emoji),
    bg: textOf(fields.bg),
  }
}
