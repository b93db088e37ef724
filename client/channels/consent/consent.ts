import type { ChannelKind } from '../../../contract/account/channels.ts'
import { adultsOnly } from '../../../contract/account/identity.ts'
import { fieldsOf, recordOf } from '../../../contract/fields.ts'
import { deviceStorage } from '../../kit/storage.ts'
import { requireAdult } from '../../shell/compliance/ageAnswer.ts'

const CONSENT_KEY = 'rerev_channel_consent'
const CONSENT_VERSION = '1.2'
const PANEL_TIP_KEY = 'rerev_panel_tip_v1'

interface ChannelConsentEntry {
  ts: number
  policy: string
  channel: ChannelKind
  agree: true
}

type ChannelConsentRecord = { agree: true; ts: number; version: string; scope: string } & Partial<
  Record<ChannelKind, ChannelConsentEntry>
>

const storedConsent = () => recordOf(deviceStorage.json(CONSENT_KEY))

/** Checked before any consent is recorded; shows a minor the reason for the refusal. */
export const mayConsent = () => requireAdult(adultsOnly.bindMessenger)

export function hasConsent() {
  const { agree, version } = storedConsent()
  return Boolean(agree) && version === CONSENT_VERSION
}

/** Drops the entries of the single channels, so that each asks again. */
export function grantConsent() {
  deviceStorage.setJson(CONSENT_KEY, {
    agree: true,
    ts: Date.now(),
    version: CONSENT_VERSION,
    scope: 'wechat+qq',
  } satisfies ChannelConsentRecord)
}

export const hasChannelConsent = (channel: ChannelKind) => Boolean(recordOf(storedConsent()[channel]).agree)

/** An earlier entry keeps its time, and an unreadable record is left as it is. */
export function recordChannelConsent(channel: ChannelKind) {
  const stored = deviceStorage.text(CONSENT_KEY) ? deviceStorage.json(CONSENT_KEY) : null
  const record = stored === null ? {} : fieldsOf(stored)
  if (!record || recordOf(record[channel]).ts) return
  const entry: ChannelConsentEntry = { ts: Date.now(), policy: 'v1.1', channel, agree: true }
  deviceStorage.setJson(CONSENT_KEY, { ...record, [channel]: entry })
}

export const panelTipSeen = () => deviceStorage.text(PANEL_TIP_KEY) === '1'
export const markPanelTipSeen = () => void deviceStorage.setText(PANEL_TIP_KEY, '1')
