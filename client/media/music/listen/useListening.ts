/*
 * Runs the page where a user picks a partner and then a song to hear together. The partners load
 * as soon as the state is created; choosing one leads to step 2 and loads songs from the current
 * source. Starting a song opens a music session, records it in the history and goes to the player.
 * With `resume=1` in the address, the partner of the stored session is looked up and step 1 is
 * skipped. The page must call `provideListening` before its descendants call `useListening`, as
 * they share that one state.
 */
import { type InjectionKey, provide, ref, shallowRef, watch } from 'vue'
import { useRoute, useRouter } from 'vue-router'
import { listedSkillsOf } from '../../../../contract/characters/skill.ts'
import type { Song } from '../../../../contract/play/music.ts'
import { injected } from '../../../kit/injected.ts'
import { useLayer } from '../../../kit/ui/layers/layers.ts'
import { useLatest } from '../../../kit/useLatest.ts'
import { apiClient } from '../../../shell/requests/apiClient.ts'
import { agentStore } from '../../../shell/stores/agentStore.ts'
import { favoritesStore } from '../../../shell/stores/favourites.ts'
import { musicSession } from '../../../shell/stores/musicSession.ts'
import { userStore } from '../../../shell/stores/userStore.ts'
import { readFavouriteSongs } from '../favouriteSongs.ts'
import { musicClient } from '../musicClient.ts'
import { musicHistory } from '../musicHistory.ts'
import { type ListenPartner, type Partner, type PartnerTab, partnersOf, resumedPartner } from './partners.ts'
import type { SourceId } from './sources.ts'
import { useSongImport } from './useSongImport.ts'

const SHOWN_FAVOURITES = 12

/**
 * The empty list stands in for a failed request, so `Promise.all` still resolves and the partners
 * from the other request are shown.
 */
function goOnWithout(failure: unknown) {
  console.warn('Characters could not be loaded:', failure)
  return []
}

function createListening() {
  const route = useRoute()
  const router = useRouter()
  const step = ref<1 | 2>(1)
  const partners = shallowRef<ListenPartner[]>([])
  const isLoadingPartners = ref(true)
  const tab = ref<PartnerTab>('all')
  const nameFilter = ref('')
  const chosen = shallowRef<Partner>()
  const source = ref<SourceId>('itunes')
  const searchText = ref('')
  const songs = ref<Song[]>([])
  const isFallback = ref(false)
  const isLoadingSongs = ref(false)
  const favouriteSongs = ref(readFavouriteSongs().slice(0, SHOWN_FAVOURITES))
  const history = shallowRef(musicHistory.listEntries())
  const isHistoryOpen = ref(false)
  const latest = useLatest()

  async function loadPartners() {
    // Only the skills are taken from the result; the agents are read from their store below, so
    // both requests must have settled first.
    const [skills] = await Promise.all([
      apiClient.listSkills().then(listedSkillsOf).catch(goOnWithout),
      agentStore.loadAgents().catch(goOnWithout),
    ])
    partners.value = partnersOf(skills, agentStore.agents, favoritesStore.list())
    isLoadingPartners.value = false
    if (route.query.resume !== '1') return
    chosen.value = resumedPartner(musicSession.getState(), partners.value)
    // Does nothing when no partner was found to resume, which leaves the page on step 1.
    chooseSong()
  }

  async function loadSongs() {
    // A slower, older request stops at the check below, so it can neither replace the newer list
    // nor end the loading state that the newer request still needs.
    const isLatest = latest.begin()
    isLoadingSongs.value = true
    const text = searchText.value.trim()
    // Text of blanks alone counts as no search and asks for up to 12 popular songs; a real search
    // asks for up to 24.
    const list = await (text ? musicClient.search(text, source.value, 24) : musicClient.hot(source.value, 12))
    if (!isLatest()) return
    songs.value = list.songs
    isFallback.value = list.isFallback
    isLoadingSongs.value = false
  }

  function chooseSong() {
    if (!chosen.value) return
    step.value = 2
    void loadSongs()
  }

  function startListenSession(song: Song, queueIndex: number, list: Song[]) {
    if (!chosen.value) return
    const { type, id, name, avatarImage } = chosen.value
    const emoji = chosen.value.emoji || '🎵'
    // Copies each song, so that replacing a field on the page's reactive songs doesn't change the
    // queue.
    const queue = list.map((one) => ({ ...one }))
    const { sessionId } = musicSession.startSession({
      songTitle: song.title,
      songArtist: song.artist,
      songCover: song.cover,
      songId: song.id,
      songPlatform: song.platform,
      sourceType: type,
      sourceId: id,
      sourceName: name,
      sourceAvatar: avatarImage,
      sourceEmoji: emoji,
      userAvatar: userStore.avatarUrl,
      platform: song.platform,
      queue,
      queueIndex,
    })
    // Comes after the start of the session, because its id is what later play reports use to find
    // this entry.
    const entry = musicHistory.addEntry({
      sessionId,
      charName: name,
      charAvatar: avatarImage,
      charEmoji: emoji,
      songs: queue,
    })
    history.value = [entry, ...history.value]
    void router.push('/music-player')
  }

  function openHistory() {
    history.value = musicHistory.listEntries()
    isHistoryOpen.value = true
  }

  function back() {
    // Step 2 goes back to the partners. On step 1 the app's own hook is tried first, and the
    // router steps back only if that hook is absent or returns something falsy.
    if (step.value === 2) step.value = 1
    else if (!window.__rerevGoBack?.()) router.back()
  }
  useLayer(() => step.value === 2, back, null)
  // Each return from the player adds this page to the browser's history again: a step back skips those entries
  watch(router.currentRoute, ({ path }, before) => path === before.path && back())

  void loadPartners()

  return {
    ...useSongImport(loadSongs),
    step,
    partners,
    isLoadingPartners,
    tab,
    nameFilter,
    chosen,
    source,
    searchText,
    songs,
    isFallback,
    isLoadingSongs,
    favouriteSongs,
    history,
    isHistoryOpen,
    loadSongs,
    chooseSong,
    startListenSession,
    openHistory,
    back,
  }
}

type Listening = ReturnType<typeof createListening>
const listeningKey: InjectionKey<Listening> = Symbol('listening')

/** One visit of the page; its steps and sheets reach it through `useListening`. */
export function provideListening() {
  const listening = createListening()
  provide(listeningKey, listening)
  return listening
}

export const useListening = (): Listening => injected(listeningKey)
