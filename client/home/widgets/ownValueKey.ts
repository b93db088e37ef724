import type { GuardedStorage } from '../../kit/storage.ts'
import type { LauncherBlock } from '../launcher/records.ts'

/** What the previews show, and what the next widget of the kind begins with. */
const sharedKeys = {
  note: ['rerev_note_v1'],
  countdown: ['rerev_countdown_v1'],
  anniv: ['rerev_anniv_role', 'rerev_anniv_date'],
} as const
export type SharedKey = (typeof sharedKeys)[keyof typeof sharedKeys][number]
type Keys = readonly SharedKey[]

export const ownValueKey = <Shared extends SharedKey>(shared: Shared, blockId: string) =>
  `${shared}_${blockId}` as const

const sharedKeysOf = ({ widgetKey = '' }: LauncherBlock): Keys =>
  Object.hasOwn(sharedKeys, widgetKey) ? sharedKeys[widgetKey as keyof typeof sharedKeys] : []

const keyOf = (shared: SharedKey, blockId?: string) => (blockId ? ownValueKey(shared, blockId) : shared)

/** The texts of a widget, or the shared ones without its id. */
const read = (storage: GuardedStorage, keys: Keys, blockId?: string) =>
  keys.map((shared) => storage.text(keyOf(shared, blockId)) ?? '')

const write = (storage: GuardedStorage, keys: Keys, texts: string[], blockId?: string) =>
  keys.every((shared, place) => !texts[place] || storage.setText(keyOf(shared, blockId), texts[place]))

/**
 * The texts of a widget that leaves the desk wait for the next one of its kind. They also stay under its own keys, since
 * the next to leave takes the shared place.
 */
export function handBackValue(storage: GuardedStorage, block: LauncherBlock) {
  const keys = sharedKeysOf(block)
  write(storage, keys, read(storage, keys, block.id))
}

/** The widgets of a kind that left the desk and whose texts wait. */
const waitingIds = (storage: GuardedStorage, [main]: Keys, desk: LauncherBlock[]) =>
  storage
    .keys()
    .filter((key) => key.startsWith(`${main}_`))
    .map((key) => key.slice(`${main}_`.length))
    .filter((id) => !desk.some((block) => block.id === id))

/** A widget that is new on the desk takes the shared texts, and the next of those that wait become the shared ones. */
export function takeWaitingValue(storage: GuardedStorage, block: LauncherBlock, desk: LauncherBlock[]) {
  const keys = sharedKeysOf(block)
  const texts = read(storage, keys)
  const isNew = !read(storage, keys, block.id).some(Boolean)
  if (keys.length === 0 || !isNew || !write(storage, keys, texts, block.id)) return
  const waiting = waitingIds(storage, keys, desk)
  const taken = waiting.find((id) => read(storage, keys, id).join('\n') === texts.join('\n'))
  if (taken) for (const shared of keys) storage.remove(ownValueKey(shared, taken))
  const next = waiting.findLast((id) => id !== taken)
  if (next) write(storage, keys, read(storage, keys, next))
}
