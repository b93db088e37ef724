// The plaza's records on the device that are read at each use. A missing or damaged one reads as empty.

import { type PlazaRole, plazaRoleOf } from '../../../contract/characters/plaza.ts'
import {
  fieldsOf,
  listOf,
  numberOf,
  oneOf,
  optionalText,
  recordOf,
  textOf,
} from '../../../contract/fields.ts'
import { deviceStorage } from '../../kit/storage.ts'
import { DAY_MS, formatTime } from '../../kit/time.ts'

const LIST_CACHE = 'plaza_cache_v4'
const LIST_FRESH_MS = 300_000
const TRIAL_LOG = 'plaza_trial_msgs_v1_'
const TRIAL_LOG_KEPT_MS = 7 * DAY_MS
const TRIAL_LOG_LINES = 30
const TRIAL_QUOTA = 'plaza_trial_quota_v2'
const TOKENS = 'plaza_my_tokens'

export interface PlazaTrialMessage {
  role: 'me' | 'ai'
  text: string
  /** A notice, which is never sent, spoken or counted. */
  isHint?: boolean
  __key?: string
}

interface PlazaListCacheEntry {
  items: PlazaRole[]
  hasMore: boolean
  page: number
  ts: number
}

interface PlazaTrialLog {
  ts: number
  msgs: PlazaTrialMessage[]
}

interface PlazaTrialQuota {
  date: string
  count: number
}

/** The record unless it is too old, in which case it is removed. */
function freshRecord(key: string, maxAge: number) {
  const record = recordOf(deviceStorage.json(key))
  // The age is measured from the record's own `ts`, so a writer has to store one. A `ts` ahead of
  // the clock counts as fresh.
  if (Date.now() - numberOf(record.ts) <= maxAge) return record
  deviceStorage.remove(key)
  return {}
}

/** Most of these are never read again, and would fill the storage that all features share. */
export function dropExpiredRecords() {
  // Reading through `freshRecord` is enough to clean up, because it removes what is too old. Quota
  // and tokens match neither prefix and stay.
  for (const key of deviceStorage.keys()) {
    if (key.startsWith(LIST_CACHE)) freshRecord(key, LIST_FRESH_MS)
    if (key.startsWith(TRIAL_LOG)) freshRecord(key, TRIAL_LOG_KEPT_MS)
  }
}

export function listCache(sort: string, search: string) {
  // Each sort and search has its own record: `hot` with `cat` gives `plaza_cache_v4hot:cat`, and
  // without a search the colon is missing too.
  const key = `${LIST_CACHE}${sort}${search && `:${search}`}` as const
  return {
    read() {
      const { items, hasMore } = freshRecord(key, LIST_FRESH_MS)
      // Stored items pass through `plazaRoleOf` again, as an earlier version of the client may
      // have written them.
      return { items: listOf(items, plazaRoleOf), hasMore: hasMore === true }
    },
    write: (items: PlazaRole[], hasMore: boolean) =>
      deviceStorage.setJson(key, { items, hasMore, page: 1, ts: Date.now() } satisfies PlazaListCacheEntry),
  }
}

/**
 * Undefined for a line whose sender is neither `me` nor `ai`. A flag other than true is left
 * undefined.
 */
function trialMessageOf(value: unknown): PlazaTrialMessage | undefined {
  const line = fieldsOf(value)
  const role = oneOf(line?.role, ['me', 'ai'])
  if (!line || !role) return
  return {
    role,
    text: textOf(line.text),
    isHint: line.isHint === true || undefined,
    __key: optionalText(line.__key),
  }
}

const trialLogKey = (id: string) => `${TRIAL_LOG}${id}` as const
export const readTrialLog = (id: string) =>
  listOf(freshRecord(trialLogKey(id), TRIAL_LOG_KEPT_MS).msgs, trialMessageOf)
/**
 * Each write renews `ts` for the whole log, so the seven days run from the latest write. Only the
 * last 30 lines are kept.
 */
export const writeTrialLog = (id: string, lines: PlazaTrialMessage[]) =>
  deviceStorage.setJson(trialLogKey(id), {
    ts: Date.now(),
    msgs: lines.slice(-TRIAL_LOG_LINES),
  } satisfies PlazaTrialLog)

const today = () => formatTime(Date.now(), 'YYYY-M-D')

/**
 * A count from another day reads as 0, so the quota starts anew each day without any cleanup.
 */
export function trialCountToday(id: string): number {
  const { date, count } = recordOf(recordOf(deviceStorage.json(TRIAL_QUOTA))[id])
  return date === today() ? numberOf(count) : 0
}

/**
 * All roles share one record, so it is read whole and a single entry replaced. An entry of 5 from
 * yesterday becomes 1 with today's date.
 */
export const countTrialLine = (id: string) =>
  deviceStorage.setJson(TRIAL_QUOTA, {
    ...recordOf(deviceStorage.json(TRIAL_QUOTA)),
    [id]: { date: today(), count: trialCountToday(id) + 1 } satisfies PlazaTrialQuota,
  })

export const creatorTokenOf = (id: string) => textOf(recordOf(deviceStorage.json(TOKENS))[id])
/**
 * Keeps the tokens of the other roles, which live in the same record.
 */
export const storeCreatorToken = (id: string, token: string) =>
  deviceStorage.setJson(TOKENS, { ...recordOf(deviceStorage.json(TOKENS)), [id]: token })
