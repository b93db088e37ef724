/*
 * Keeps the plaza's view mode and the index of the role shown in single view, and ties the rest of
 * the page to them. A change of the visible list first corrects the index in a synchronous
 * watcher; a second watcher then reacts to the id of the current role by switching trial, history,
 * pictures and greeting. `isPositioned` links the two: while it is false, the next list chooses a
 * fresh start instead of following the old role.
 */
import { computed, ref, watch } from 'vue'
import type { PlazaRole } from '../../../contract/characters/plaza.ts'
import { deviceStorage } from '../../kit/storage.ts'
import { useTimeout } from '../../kit/useTimeout.ts'
import { pickStartIndex, type Taste } from '../curation/picks.ts'
import { plazaAssetUrl } from '../data/roles.ts'
import type { PlazaList } from '../data/usePlazaList.ts'
import type { PlazaRecords } from '../data/usePlazaRecords.ts'
import type { Trial } from '../trial/useTrial.ts'
import type { TrialVoice } from '../trial/useTrialVoice.ts'

const VIEW_MODE = 'plaza_view_mode_v1'
/** How many slides on each side of the current one have their pictures loaded. */
export const NEAR_SLIDES = 3
const PRELOAD_ALL_MS = 1200

interface Surroundings {
  lists: PlazaList
  records: PlazaRecords
  trial: Trial
  voice: TrialVoice
  taste: () => Taste
}

/** Grid or single view, and the role that the single view stands on. */
export function useView({
  lists: { visible, guests, isVoiceOnly },
  records,
  trial,
  voice,
  taste,
}: Surroundings) {
  const isSingle = ref(deviceStorage.text(VIEW_MODE) === 'single')
  const index = ref(0)
  const current = computed(() => (isSingle.value ? visible.value[index.value] : undefined))
  let isPositioned = false

  // Holds the empty address from the start, so a role without a picture causes no request.
  const requested = new Set([''])
  const preloadAll = useTimeout()
  function preload(roles: PlazaRole[]) {
    for (const address of roles
      .flatMap(({ background, avatar }) => [background, avatar])
      .map(plazaAssetUrl)) {
      if (!requested.has(address)) Object.assign(new Image(), { decoding: 'async', src: address })
      requested.add(address)
    }
  }

  // Without `at`, the user's taste picks the place. An empty list leaves the view unpositioned, so
  // the first list with roles will choose.
  function settle(at?: number) {
    if (visible.value.length === 0) return
    index.value = at ?? pickStartIndex(visible.value, taste())
    isPositioned = true
    trial.loadLogs(visible.value)
    preloadAll.start(PRELOAD_ALL_MS, () => preload(visible.value))
  }

  function setSingle(isOn: boolean) {
    isSingle.value = isOn
    isPositioned = false
    deviceStorage.setText(VIEW_MODE, isOn ? 'single' : 'grid')
  }

  // At once, so that no render pairs the new list with the old index
  watch(
    visible,
    (roles, before) => {
      if (!isSingle.value) return
      if (!isPositioned) return settle()
      // The old index is valid only in the old list, so the role is looked up there by id. If it
      // is gone, the index stays but is capped: 7 becomes 4 in a list of five.
      const kept = roles.findIndex(({ id }) => id === before[index.value]?.id)
      settle(kept < 0 ? Math.min(index.value, roles.length - 1) : kept)
    },
    { flush: 'sync' },
  )

  // Watching the id keeps trial and greeting undisturbed when a new list merely moves the same
  // role.
  watch(
    () => current.value?.id,
    () => {
      voice.stopGreeting()
      const role = current.value
      if (!role) return trial.closeTrial()
      records.addToHistory(role)
      void trial.openTrial(role)
      deviceStorage.setJson('plaza_pos_v1', { idx: index.value, ts: Date.now() })
      // At index 5 this covers slides 2 to 8.
      preload(visible.value.slice(Math.max(0, index.value - NEAR_SLIDES), index.value + NEAR_SLIDES + 1))
      voice.scheduleGreetingAutoplay(role)
    },
  )

  return {
    isSingle,
    index,
    current,
    showGrid() {
      setSingle(false)
      guests.value = []
    },
    /** At the given role; without one, at a role that suits the user. */
    showSingle(role?: PlazaRole) {
      guests.value = role ? [role] : []
      setSingle(true)
      settle(role && visible.value.findIndex(({ id }) => id === role.id))
    },
    toggleVoiceOnly() {
      // Must come before the filter flips, because the list's watcher runs synchronously and reads
      // this flag.
      isPositioned = false
      isVoiceOnly.value = !isVoiceOnly.value
    },
  }
}
