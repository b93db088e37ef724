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

/** The values of a widget that leaves the desk wait for the next one of its kind. */
export function handBackValue(storage: GuardedStorage, { id, widgetKey = '' }: LauncherBlock) {
  if (!Object.hasOwn(sharedKeys, widgetKey)) return
  for (const shared of sharedKeys[widgetKey as keyof typeof sharedKeys]) {
    const own = ownValueKey(shared, id)
    const value = storage.text(own)
    if (value && storage.setText(shared, value)) storage.remove(own)
  }
}
