import type { GuardedStorage } from '../../kit/storage.ts'
import type { LauncherBlock } from '../launcher/records.ts'

/** What the previews show, and what the next widget of the kind begins with. */
const sharedKeys = {
  note: ['rerev_note_v1'],
  countdown: ['rerev_countdown_v1'],
  anniv: ['rerev_anniv_role', 'rerev_anniv_date'],
} as const
export type SharedKey = (typeof sharedKeys)[keyof typeof sharedKeys][number]

export const ownValueKey = <Shared extends SharedKey>(shared: Shared, blockId: string) =>
  `${shared}_${blockId}` as const

const sharedKeysOf = ({ widgetKey = '' }: LauncherBlock): readonly SharedKey[] =>
  Object.hasOwn(sharedKeys, widgetKey) ? sharedKeys[widgetKey as keyof typeof sharedKeys] : []

/**
 * The values of a widget that leaves the desk wait for the next one of its kind. They also stay under its own keys, since
 * the next to leave takes the shared place.
 */
export function handBackValue(storage: GuardedStorage, block: LauncherBlock) {
  for (const shared of sharedKeysOf(block)) {
    const value = storage.text(ownValueKey(shared, block.id))
    if (value) storage.setText(shared, value)
  }
}

/** A widget that is new on the desk goes on with what waits, and the next one with what another had that left. */
export function takeWaitingValue(storage: GuardedStorage, block: LauncherBlock, desk: LauncherBlock[]) {
  const keys = sharedKeysOf(block)
  const valuesOf = (id: string) => keys.map((shared) => storage.text(ownValueKey(shared, id)) ?? '')
  const [main] = keys
  if (!main || valuesOf(block.id).some(Boolean)) return
  const waiting = keys.map((shared) => storage.text(shared) ?? '')
  const left = storage
    .keys()
    .filter((key) => key.startsWith(`${main}_`))
    .map((key) => key.slice(main.length + 1))
    .filter((id) => !desk.some((one) => one.id === id))
  const taken = left.find((id) => valuesOf(id).join('\n') === waiting.join('\n'))
  const next = left.findLast((id) => id !== taken)
  const following = next && valuesOf(next)
  for (const [place, shared] of keys.entries()) {
    if (waiting[place] && !storage.setText(ownValueKey(shared, block.id), waiting[place])) return
    if (taken) storage.remove(ownValueKey(shared, taken))
    if (following?.[place]) storage.setText(shared, following[place])
  }
}
