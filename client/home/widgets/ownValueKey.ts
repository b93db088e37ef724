import type { GuardedStorage } from '../../kit/storage.ts'
import type { LauncherBlock } from '../launcher/records.ts'

/** What the previews show, and what the next widget of the kind begins with. */
const sharedKeys = { note: 'rerev_note_v1', countdown: 'rerev_countdown_v1' } as const
export type SharedKey = (typeof sharedKeys)[keyof typeof sharedKeys]

export const ownValueKey = <Shared extends SharedKey>(shared: Shared, blockId: string) =>
  `${shared}_${blockId}` as const

/** The value of a widget that leaves the desk waits for the next one of its kind. */
export function handBackValue(storage: GuardedStorage, { id, widgetKey }: LauncherBlock) {
  const shared = widgetKey === 'note' || widgetKey === 'countdown' ? sharedKeys[widgetKey] : undefined
  const own = shared && ownValueKey(shared, id)
  const value = own && storage.text(own)
  if (value && storage.setText(shared, value)) storage.remove(own)
}
