// Which pets can be chosen. Unlocks and try-outs aren't reactive, so they are read again every second.
import { computed, ref, shallowRef, watch } from 'vue'
import { useEvery } from '../../../kit/useEvery.ts'
import { useTimeout } from '../../../kit/useTimeout.ts'
import * as pet from '../petState.ts'

const SHEET_RELOAD_MS = 30

function readRoster() {
  return {
    cards: pet.PETS.map((kind) => ({
      kind,
      isUsable: pet.isPetUsable(kind.id),
      trialLeft: pet.isTrialActive(kind.id) ? pet.trialLeftText(kind.id) : '',
    })),
    fragments: pet.loadPetFragments(),
    next: pet.nextPetToUnlock(),
    canFeed: pet.feedUnlocked(),
    current: pet.currentPet(),
    displayName: pet.petDisplayName(),
  }
}

export function usePetRoster(say: (text: string) => void) {
  const state = shallowRef(readRoster())
  /** The name of the chosen pet whose try-out has just run out. */
  const endedTrial = ref('')
  const runningTrial = computed(() =>
    pet.PET_UNLOCK_ORDER.map((id) => state.value.cards.find(({ kind }) => kind.id === id)).find(
      (card) => card?.trialLeft,
    ),
  )

  function refresh() {
    const chosen = state.value.cards.find(({ kind }) => kind.id === pet.petState.petId)
    if (chosen?.trialLeft && !pet.isPetUsable(chosen.kind.id)) endedTrial.value = chosen.kind.name
    state.value = readRoster()
  }

  /** Counts up whenever a sprite-sheet pet is to load its sheet again. */
  const sheetLoads = ref(0)
  const reloading = useTimeout()
  const reloadSheet = () => sheetLoads.value++

  function choosePet(petId: string) {
    pet.setPet(petId)
    reloading.start(SHEET_RELOAD_MS, reloadSheet)
  }

  function startTrial(petId: string) {
    pet.startTrial(petId)
    refresh()
    say('开始试用，20 分钟后自动锁定')
  }

  function unlockNext() {
    const { ok, msg, name, pid } = pet.unlockPetWithFragments()
    refresh()
    say(ok ? `已解锁 ${name || pid}` : msg || '碎片不足')
  }

  useEvery(1000, refresh)
  watch([() => pet.petState.petId, () => pet.petState.name], refresh)
  return { state, endedTrial, runningTrial, sheetLoads, reloadSheet, choosePet, startTrial, unlockNext }
}

export type PetRoster = ReturnType<typeof usePetRoster>
