import { idOf, listOf, numberOf, optionalText, recordOf, textOf, textsOf } from '../fields.ts'

/** A designed or cloned voice in the public catalogue. */
export interface PublicVoice {
  id: string
  name: string
  intro: string
  /** "clone" or "voice_design". */
  type: string
  /** "generating", "ready" or "failed"; "unlisted" for a voice that its owner has taken off the square. */
  status: string
  /** Why a clone failed. */
  error: string
  is_mine: boolean
  download_count: number
}

export interface PresetVoice {
  id: string
  name: string
  desc: string
}

/** The reply of `GET /api/mimo-tts/voices`. */
export interface VoiceCatalogue {
  preset: PresetVoice[]
  items: PublicVoice[]
  /** How many places for own voices the account has bought. */
  unlocked_slots: number
  /** The ids of own voices that were deleted, perhaps on another device. */
  deleted: string[]
}

export const LONGEST_VOICE_NAME = 20
export const LARGEST_VOICE_SAMPLE = 10 * 1024 * 1024

/** What every voice says to introduce itself. */
export const previewSentence = (name: string) => `你好，我是「${name}」，这是我说话的声音，你听一下。`

function publicVoiceOf(value: unknown): PublicVoice | undefined {
  const item = recordOf(value)
  const id = idOf(item.id)
  if (!id) return
  return {
    id,
    name: textOf(item.name),
    intro: textOf(item.intro),
    type: textOf(item.type),
    status: optionalText(item.status) ?? 'ready',
    error: textOf(item.error),
    is_mine: item.is_mine === true,
    download_count: numberOf(item.download_count),
  }
}

function presetOf(value: unknown): PresetVoice | undefined {
  const { id, name, desc } = recordOf(value)
  return idOf(id) ? { id: idOf(id), name: textOf(name), desc: textOf(desc) } : undefined
}

export function voiceCatalogueOf(reply: unknown): VoiceCatalogue {
  const { preset, items, unlocked_slots, deleted } = recordOf(reply)
  return {
    preset: listOf(preset, presetOf),
    items: listOf(items, publicVoiceOf),
    unlocked_slots: numberOf(unlocked_slots),
    deleted: textsOf(deleted),
  }
}
