// Which pets may be shown: unlocked with fragments, or tried out for a while. Kept apart from the pet itself, because
// the cloud backup carries these records.

import { FRAGMENTS_PER_PET } from '../../../contract/money/clawTiers.ts'
import { clamp } from '../../kit/numbers.ts'
import { deviceStorage } from '../../kit/storage.ts'
import { minutesAndSeconds } from '../../kit/time.ts'
import { DEFAULT_PET_ID, PETS } from './petCore.ts'

const FRAGMENTS_KEY = 'rerev_pet_fragments'
const UNLOCKED_KEY = 'rerev_pet_unlocked'
const TRIAL_KEY = 'rerev_pet_trial'

/** True would open every pet without fragments or try-outs. */
export const PETS_ALL_FREE: boolean = false

export const PET_UNLOCK_ORDER = ['shuang', 'chai', 'lin', 'tai'] as const
export const PET_UNLOCK_NAMES: Record<string, string> = Object.fromEntries(
  PETS.map(({ id, name }) => [id, name]),
)
export const defaultUnlocked = (): Record<string, boolean> => ({ [DEFAULT_PET_ID]: true })

export function loadPetFragments(): number {
  const stored = deviceStorage.json(FRAGMENTS_KEY)
  return typeof stored === 'number' && stored > 0 ? stored : 0
}

export const savePetFragments = (count: number) => deviceStorage.setJson(FRAGMENTS_KEY, count)

/** False when the device had no room for them. */
export const addPetFragments = (count: number) => savePetFragments(loadPetFragments() + count)

export function loadPetUnlocked(): Record<string, boolean> {
  const stored = (deviceStorage.json(UNLOCKED_KEY) ?? {}) as Record<string, unknown>
  const unlocked = defaultUnlocked()
  for (const id of PET_UNLOCK_ORDER) if (stored[id] === true) unlocked[id] = true
  return unlocked
}

export const savePetUnlocked = (unlocked: Record<string, boolean>) =>
  deviceStorage.setJson(UNLOCKED_KEY, unlocked)

export const isPetUnlocked = (petId: string) => PETS_ALL_FREE || loadPetUnlocked()[petId] === true

export const nextPetToUnlock = (): string | undefined => PET_UNLOCK_ORDER.find((id) => !isPetUnlocked(id))

export interface PetUnlock {
  ok: boolean
  msg?: string
  pid?: string
  name?: string
}

export function unlockPetWithFragments(): PetUnlock {
  const pid = nextPetToUnlock()
  if (!pid) return { ok: false, msg: '全部桌宠都已解锁' }
  const held = loadPetFragments()
  if (held < FRAGMENTS_PER_PET) return { ok: false, msg: `碎片不足（需 ${FRAGMENTS_PER_PET} 个）`, pid }
  // The unlock is saved first, so that no fragments are lost if saving fails
  if (!savePetUnlocked({ ...loadPetUnlocked(), [pid]: true }))
    return { ok: false, msg: '保存失败，请稍后重试', pid }
  savePetFragments(held - FRAGMENTS_PER_PET)
  return { ok: true, pid, name: PET_UNLOCK_NAMES[pid] }
}

/** Hunger, feeding and the pet's remarks begin with the first pet that was unlocked. */
export const featureUnlocked = () => isPetUnlocked(PET_UNLOCK_ORDER[0])
export const feedUnlocked = featureUnlocked

export const TRIAL_DURATION = 20 * 60_000

/** The end of each try-out, by pet. */
const loadTrials = () => (deviceStorage.json(TRIAL_KEY) ?? {}) as Record<string, unknown>

export function trialLeftMs(petId: string): number {
  const end = loadTrials()[petId]
  // Not longer than a whole try-out, however the clock of the device was moved
  return typeof end === 'number' ? clamp(end - Date.now(), 0, TRIAL_DURATION) : 0
}

export const isTrialActive = (petId: string) => trialLeftMs(petId) > 0

export const canTrial = (petId: string) =>
  PETS.some(({ id }) => id === petId) && !isPetUnlocked(petId) && !isTrialActive(petId)

export function startTrial(petId: string) {
  deviceStorage.setJson(TRIAL_KEY, { ...loadTrials(), [petId]: Date.now() + TRIAL_DURATION })
}

/** Such as "19:05". */
export function trialLeftText(petId: string): string {
  return minutesAndSeconds(Math.ceil(trialLeftMs(petId) / 1000))
}

export const isPetUsable = (petId: string) => isPetUnlocked(petId) || isTrialActive(petId)
