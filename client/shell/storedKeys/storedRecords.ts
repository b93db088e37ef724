// All that the client keeps in the browser. A key that isn't listed doesn't compile where it is written.
import { accountRecords } from './accountRecords.ts'
import { loginRecords } from './loginRecords.ts'
import type { StoredRecord } from './storedRecord.ts'

/** By key. A star stands for the rest of a key that is put together, as by a character's id. */
export const storedRecords: Record<string, StoredRecord> = { ...loginRecords, ...accountRecords }

/** What lasts as long as its tab: mostly records that one screen hands over to the next. */
type KeyOfTab =
  | 'agent_detail'
  | 'life_agent'
  | 'mi-rel-create-back'
  | 'mi-rel-imported-chat'
  | 'moments_agent'
  | 'moments_view_only'
  | 'pc_agent'
  | 'plaza_publish'
  | 'rerev_draft'
  | 'rerev_draft_pictures'
  | 'rerev_fanfic_prefix_v1'
  | 'rerev_login_reason'
  | 'rerev_new_login'
  | 'rerev_tab_replaced'
  | 'settings_scroll_top'
  | 'zq-ai-last'

type KeyOf<Listed> = Listed extends `${infer Beginning}*` ? `${Beginning}${string}` : Listed

declare module '../../kit/storage.ts' {
  interface StoredKeys {
    device: KeyOf<keyof typeof loginRecords | keyof typeof accountRecords>
    tab: KeyOfTab
  }
}

const beginnings = Object.keys(storedRecords).flatMap((key) => (key.endsWith('*') ? [key.slice(0, -1)] : []))

/** Undefined for a key that this version doesn't know. */
export function storedRecordOf(key: string): StoredRecord | undefined {
  if (Object.hasOwn(storedRecords, key)) return storedRecords[key]
  const beginning = beginnings.find((begun) => key.startsWith(begun))
  return beginning === undefined ? undefined : storedRecords[`${beginning}*`]
}
