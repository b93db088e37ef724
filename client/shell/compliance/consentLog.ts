/*
 * Asks for consent and keeps the record of it on the device. Asking and recording are separate:
 * askConsent passes the question to whichever opener was registered and returns its answer, while
 * the caller writes an agreement with recordConsent. hasAgreed then looks it up in the same stored
 * log, which is read afresh each time.
 */
import { deviceStorage } from '../../kit/storage.ts'
import { send } from '../requests/send.ts'
import { cachedProfile } from '../stores/profileCache.ts'
import { userStore } from '../stores/userStore.ts'

export interface ConsentText {
  title?: string
  body?: string
  checkboxText?: string
}

export type ConsentAnswer = { ok: true; checked: true; itemKey: string } | { ok: false; itemKey: string }

interface ConsentRecord {
  item_key: string
  item_version: string
  choice: string
  /** Epoch milliseconds. */
  signed_at: number
  user_id: string
  device_id: string
  extra: Record<string, never>
}

const KEY = 'rerev_consent_log'
const VERSION = '2026-10-26-V1.0'
const MOST_KEPT = 500

type Opener = (itemKey: string, text: ConsentText) => Promise<ConsentAnswer>
/**
 * Registered from outside, since state.ts already takes its types from here. Until then askConsent
 * answers with a refusal instead of waiting.
 */
let opener: Opener | undefined

/** The dialog that asks the user. Without one, nobody agrees to anything. */
export function setConsentOpener(open: Opener) {
  opener = open
}

/** Only asks: whoever asked records the agreement. */
export const askConsent: Opener = async (itemKey, text) =>
  (await opener?.(itemKey, text)) ?? { ok: false, itemKey }

/**
 * Anything but an array counts as an empty log, and entries that aren't objects are dropped, so
 * the callers can destructure each one. Fields may still be missing, hence Partial.
 */
function readLog(): Partial<ConsentRecord>[] {
  const stored = deviceStorage.json(KEY)
  return Array.isArray(stored) ? stored.filter((entry) => typeof entry === 'object' && entry !== null) : []
}

/**
 * True while at least one agreeing record of the item is among those kept; its version isn't
 * compared.
 */
export const hasAgreed = (itemKey: string) =>
  readLog().some(({ item_key, choice }) => item_key === itemKey && choice === 'agree')

export function recordConsent(itemKey: string, choice = 'agree'): ConsentRecord {
  const profile = cachedProfile()
  const record: ConsentRecord = {
    item_key: itemKey,
    item_version: VERSION,
    choice,
    signed_at: Date.now(),
    // A login clears the profile cache, so the session's own number stands in
    user_id: (typeof profile.phone === 'string' && profile.phone) || userStore.phone,
    device_id: deviceStorage.text('rerev_device_id') ?? '',
    extra: {},
  }
  const log = readLog()
  // Two calls for one item within the same millisecond leave a single entry.
  const isSame = (one: Partial<ConsentRecord>) =>
    one.item_key === itemKey && one.item_version === VERSION && one.signed_at === record.signed_at
  // The newest go last, so cutting from the end drops the oldest.
  if (!log.some(isSame)) deviceStorage.setJson(KEY, [...log, record].slice(-MOST_KEPT))
  // The local record is the one that counts
  send(['makes', 'POST', '/api/server/consent/log', record]).catch(() => {})
  return record
}
