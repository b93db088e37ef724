import { fieldsOf, idOf, listOf, numberOf, optionalText, recordOf, textOf } from '../../../contract/fields.ts'
import { deviceStorage } from '../../kit/storage.ts'

const SHELF = 'rerev_my_voices'
const ACTIVE_VOICE = 'rerev_active_voice'

export const FREE_SLOTS = 5
export const DRAFT_PREFIX = 'design_local_'

/** One of the user's own voices. */
export interface VoiceSlot {
  id: string
  name: string
  intro: string
  /** "voice_design" or "clone". Old slots may have only one of the two fields. */
  type?: string
  voiceType?: string
  /** The description that a draft was designed from. */
  desc?: string
  /** A draft, which the service doesn't know yet. */
  localOnly: boolean
}

/** Why a draft can't be given to a character: the service doesn't know it, and would speak as the default. */
export const draftRefusal = ({ name }: { name: string }) =>
  `「${name}」是本地草稿，需「发布到广场」后才能作为播报语音`

export interface VoiceShelf {
  slots: VoiceSlot[]
  /** Slots bought beyond the free ones. */
  unlocked: number
}

function slotOf(value: unknown): VoiceSlot | undefined {
  const slot = recordOf(value)
  const id = idOf(slot.id)
  if (!id) return
  return {
    ...slot,
    id,
    name: textOf(slot.name),
    intro: textOf(slot.intro),
    type: optionalText(slot.type),
    voiceType: optionalText(slot.voiceType),
    desc: optionalText(slot.desc),
    localOnly: Boolean(slot.localOnly ?? (id.startsWith(DRAFT_PREFIX) || id.startsWith('local_'))),
  }
}

/** Older versions stored the bare list. */
const storedSlots = (stored: unknown) => (Array.isArray(stored) ? stored : fieldsOf(stored)?.slots)

export function loadVoiceSlots(): VoiceShelf {
  const stored = deviceStorage.json(SHELF)
  return {
    slots: listOf(storedSlots(stored), slotOf),
    unlocked: Math.max(0, Math.floor(numberOf(recordOf(stored).unlocked))),
  }
}

/** False when the storage is full. A value that couldn't be read is copied aside first: it may hold bought slots. */
export function saveVoiceSlots({ slots, unlocked }: VoiceShelf): boolean {
  const text = deviceStorage.text(SHELF)
  const isUnreadable = text && !Array.isArray(storedSlots(deviceStorage.json(SHELF)))
  if (isUnreadable && !deviceStorage.setText(`${SHELF}_unreadable`, text)) return false
  return deviceStorage.setJson(SHELF, { slots, unlocked })
}

/** The shelf with all slots that the account has bought, perhaps on another device. */
export function withBoughtSlots(shelf: VoiceShelf, bought: number): VoiceShelf {
  if (bought <= shelf.unlocked) return shelf
  const whole = { ...shelf, unlocked: bought }
  saveVoiceSlots(whole) // When it fails, the service is asked again the next time
  return whole
}

export const voiceSlotCapacity = ({ unlocked }: Pick<VoiceShelf, 'unlocked'>) => FREE_SLOTS + unlocked

/** The id of the current broadcast voice; empty for the default. */
export const activeVoiceId = () => deviceStorage.text(ACTIVE_VOICE) ?? ''
export const storeActiveVoiceId = (id: string) => deviceStorage.setText(ACTIVE_VOICE, id)

export function activeVoiceSlot() {
  const active = activeVoiceId()
  return loadVoiceSlots().slots.find(({ id }) => id === active)
}
