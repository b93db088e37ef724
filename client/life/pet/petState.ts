import { reactive } from 'vue'
import { anyOf } from '../../kit/chance.ts'
import { clamp } from '../../kit/numbers.ts'
import { deviceStorage } from '../../kit/storage.ts'
import { tellOfLostChange } from '../../shell/notices/lostChanges.ts'
import {
  adoptPet,
  affinityName,
  DEFAULT_PET_ID,
  feedPet,
  isUserIdle,
  noticeUser,
  PET_COST,
  PETS,
  type PetKind,
  type PetOutcome,
  type PetResult,
  petFrom,
  revivePet,
  rewindPet,
  type StoredPet,
  satietyGrade,
  settleHunger,
  welcomeLine,
} from './petCore.ts'
import { DSH_PET_ACTIONS } from './petLines.ts'
import * as unlocks from './petUnlocks.ts'

export { DEFAULT_PET_ID, type HungerStatus, PET_COST, PET_TUNING, PETS } from './petCore.ts'
export { DSH_PET_ACTIONS } from './petLines.ts'
export * from './petUnlocks.ts'

const PET_KEY = 'rerev_pet_v2'

export interface PetState extends StoredPet {
  dragging: boolean
  visible: boolean
  emotion: string
}

/** The user's desk pet. Every change is stored at once. */
export const petState: PetState = reactive({
  ...petFrom(undefined, Date.now()),
  dragging: false,
  visible: false,
  emotion: 'idle',
})
/** What the pet says and does; a screen that shows it reacts to each new `seq`. */
export const petSpeech = reactive({ text: '', ts: 0, seq: 0 })
export const petAction = reactive({ type: '', seq: 0 })

let isWelcomed = false

/** Reads the stored pet, as at every start of the client. */
export function loadPetState() {
  const stored = deviceStorage.json(PET_KEY) as { enabled?: unknown; openCharges?: object } | null | undefined
  // Earlier versions kept charges without an answer in this record
  for (const [note, key] of Object.entries(stored?.openCharges ?? {}))
    deviceStorage.setStamped(`rerev_open_request_pet_${note}`, { about: note, key })
  Object.assign(petState, petFrom(stored, Date.now()), { dragging: false, visible: false, emotion: 'idle' })
  isWelcomed = false
  if (typeof stored === 'object' && stored && stored.enabled !== false) saveState()
}

/** False when the device has no room. What the pet notes by itself, as at every tap, may fail unseen. */
export function saveState(): boolean {
  const { dragging: _dragging, visible: _visible, emotion: _emotion, ...kept } = petState
  return deviceStorage.setJson(PET_KEY, kept)
}

/** What the user changes. Says so when it isn't kept. */
function change(values: Partial<PetState>): boolean {
  Object.assign(petState, values)
  const isKept = saveState()
  if (!isKept) tellOfLostChange()
  return isKept
}

function carryOut({ result, change: values }: PetOutcome): PetResult {
  if (values) change(values)
  return result
}

const moment = () => ({ now: Date.now(), random: Math.random })

export function petSay(text: string) {
  Object.assign(petSpeech, { text, ts: Date.now(), seq: petSpeech.seq + 1 })
}
export function petDoAction(type: string) {
  Object.assign(petAction, { type, seq: petAction.seq + 1 })
}

/** Tells the pet what its user does: "login", "chat" (with whom), "route" (where to) or "idle". */
export function petNotify(kind: string, arg = '') {
  if (!petState.alive || !petState.enabled || !unlocks.featureUnlocked()) return
  const reaction = noticeUser(petState, kind, arg, moment())
  if (!reaction) return
  petState.memory = reaction.memory
  saveState()
  if (reaction.action) petDoAction(reaction.action)
  if (reaction.line) petSay(reaction.line)
}

/** Called every minute: a pet left alone for long speaks up now and then. */
export function checkIdle() {
  if (!petState.alive || !petState.enabled) return
  const { now, random } = moment()
  petState.memory.idleStart ??= now
  if (!isUserIdle(petState.memory.idleStart, now) || random() >= 0.5) return
  petNotify('idle')
  recordIdle()
}

/** The user did something just now. */
export function recordIdle() {
  petState.memory.idleStart = Date.now()
  saveState()
}

/** The greeting for an opened client, once; empty when the pet has nothing to say. */
export function petWelcome(): string {
  if (isWelcomed || !petState.alive || !petState.enabled) return ''
  isWelcomed = true
  const line = welcomeLine(petState, petDisplayName(), Math.random)
  petState.memory.lastNotify.entrance = Date.now()
  saveState()
  return line
}

/** One of the clips for an occasion. */
export function pickDshAction(type: keyof typeof DSH_PET_ACTIONS): string {
  const clips = DSH_PET_ACTIONS[type]
  return anyOf(clips)
}

/** The chosen pet while it may be shown, else the first one. */
export function currentPet(): PetKind {
  const wanted = unlocks.isPetUsable(petState.petId) ? petState.petId : DEFAULT_PET_ID
  return PETS.find(({ id }) => id === wanted) ?? (PETS[0] as PetKind)
}
export const petDisplayName = () => petState.name || currentPet().name
export const setPetName = (name: string) => change({ name: name.trim() })

export const affinityLevel = () => affinityName(petState.affinity)
export const satietyLevel = () => satietyGrade(petState).name
export const hungerWords = () => satietyGrade(petState).words
export const hungerStatus = () => satietyGrade(petState).status

/** Settles the hunger since the last time; the satiety that is left. */
export function tickSatiety(): number {
  const settled = settleHunger(petState, Date.now(), unlocks.feedUnlocked())
  if (settled) {
    Object.assign(petState, settled)
    saveState()
  }
  return petState.satiety
}

export function feed(gain = 5, withoutAffinity = false): PetResult {
  const result = carryOut(feedPet(petState, withoutAffinity ? 0 : gain, unlocks.feedUnlocked()))
  if (result.ok) petDoAction('done')
  return result
}
export const addAffinity = (n = 1) => change({ affinity: petState.affinity + n })
export const revive = () => carryOut(revivePet(petState))
/** Refuses when there is no lost affinity to restore, so check `petState.affinitySnapshot` before charging. */
export const timeRewind = () => carryOut(rewindPet(petState))
export const adoptNewPet = (petId?: string) => carryOut(adoptPet(petState, petId, Date.now()))

export function setPet(petId: string): { ok: true } {
  change({ petId, gifIndex: 0, visible: true })
  return { ok: true }
}
export function togglePet(): boolean {
  change({ enabled: !petState.enabled })
  return petState.enabled
}
export const setScale = (scale: number) => change({ scale: clamp(scale, 0.3, 2.5) })
export const setOpacity = (opacity: number) => change({ opacity: clamp(opacity, 0.2, 1) })
export const nextGif = () => change({ gifIndex: (petState.gifIndex + 1) % 7 })

/** Everything about the desk pet in one object, for the screens that show it. */
export const petApi = {
  petState,
  petSpeech,
  petAction,
  petSay,
  petDoAction,
  petNotify,
  petWelcome,
  checkIdle,
  recordIdle,
  PETS,
  PET_COST,
  DSH_PET_ACTIONS,
  pickDshAction,
  currentPet,
  petDisplayName,
  setPetName,
  affinityLevel,
  satietyLevel,
  hungerWords,
  tickSatiety,
  feed,
  addAffinity,
  revive,
  timeRewind,
  adoptNewPet,
  setPet,
  togglePet,
  setScale,
  setOpacity,
  nextGif,
  saveState,
  ...unlocks,
}

loadPetState()
