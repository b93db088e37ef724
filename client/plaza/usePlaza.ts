/*
 * Builds the state of the plaza from smaller composables, adds the actions that move between its
 * layers, and shares the result through Vue's provide and inject. The order of construction
 * matters: the records feed the creator, both feed the lists, and the trial and the view are built
 * on top of those. The actions close one layer and open the next, so a caller needn't arrange
 * layers itself. Vue's provide works only during a component's setup and reaches that component's
 * descendants, which is where the shared state can be picked up.
 */
import { type InjectionKey, provide, ref } from 'vue'
import type { PlazaRole, PlazaRoleData } from '../../contract/characters/plaza.ts'
import { injected } from '../kit/injected.ts'
import { agentStore } from '../shell/stores/agentStore.ts'
import { useView } from './browse/useView.ts'
import type { Ranking } from './curation/collections.ts'
import type { Taste } from './curation/picks.ts'
import type { AuthorSource } from './data/authors.ts'
import { withPosterPicture } from './data/roles.ts'
import { creatorTokenOf } from './data/storedRecords.ts'
import { useCreator } from './data/useCreator.ts'
import { usePlazaList } from './data/usePlazaList.ts'
import { usePlazaRecords } from './data/usePlazaRecords.ts'
import { useDownload } from './download/useDownload.ts'
import { useLayers } from './layers.ts'
import { useTrial } from './trial/useTrial.ts'
import { useTrialVoice } from './trial/useTrialVoice.ts'

function createPlaza() {
  const layers = useLayers()
  const records = usePlazaRecords()
  const creator = useCreator(records.ownIds)
  const lists = usePlazaList(records, creator)
  const voice = useTrialVoice()
  const trial = useTrial(lists, voice)
  // A function rather than a value, so each call reads the history, favourites and agents of that
  // moment instead of those at setup.
  const taste = (): Taste => ({
    history: records.history.value,
    favourites: records.favourites.value,
    agents: agentStore.agents,
  })
  const view = useView({ lists, records, trial, voice, taste })
  const download = useDownload({
    changeRole: (id, fields) => lists.changeRole(id, fields),
    closeDetail: () => layers.close('detail'),
  })

  /** True for the user's own role; otherwise tells the user that the proof of authorship is lost. */
  function mayChange(role: PlazaRole, action: '编辑' | '删除') {
    // Either proof is enough: a stored creator token or the creator's own check. Only when both
    // fail does the notice open, and it is told which action was refused.
    const isAllowed = creatorTokenOf(role.id) !== '' || creator.isOwnPlazaRole(role)
    if (!isAllowed) layers.open('tokenNotice', { role, action })
    return isAllowed
  }

  return {
    layers,
    records,
    creator,
    lists,
    voice,
    trial,
    view,
    download,
    taste,
    mayChange,
    isSearchOpen: ref(false),
    ranking: ref<Ranking>('editor'),
    openDetail(role: PlazaRole, isOwnWork = false) {
      records.addToHistory(role)
      layers.open('detail', { role: withPosterPicture(role), isOwnWork })
    },
    openAuthorPage(author: AuthorSource) {
      layers.close('detail')
      layers.open('author', { author })
    },
    openPublish() {
      layers.close('my')
      layers.open('publish', {})
    },
    /** `data` is the role's file, where the caller has it already. */
    editOwnRole(role: PlazaRole, data?: PlazaRoleData) {
      // On refusal the notice is already open, and the detail layer stays as it was because
      // nothing below runs.
      if (!mayChange(role, '编辑')) return
      layers.close('detail')
      layers.open('publish', { role, data })
    },
    deleteOwnRole(role: PlazaRole) {
      if (mayChange(role, '删除')) layers.open('deletion', { role })
    },
  }
}

export type Plaza = ReturnType<typeof createPlaza>
const key: InjectionKey<Plaza> = Symbol('plaza')

/** The state of one visit to the plaza, for the page and all that it opens. */
export function providePlaza(): Plaza {
  const plaza = createPlaza()
  provide(key, plaza)
  return plaza
}

export const usePlaza = () => injected(key)
