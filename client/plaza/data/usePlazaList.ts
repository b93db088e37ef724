/*
 * Loads the plaza's role lists and keeps them as reactive state, blended with what the device has
 * stored: hidden ids, local collection names and a cached copy of each list. A load of the browsed
 * list shows its cache at once and replaces it when the service answers; further pages then repeat
 * the query of that load. Each load holds a check from `useLatest`, so a reply overtaken by a
 * newer load doesn't touch the screen. Changes to a single role run through the four lists
 * together, because the same role can be in several.
 */
import { computed, ref, shallowRef, watch } from 'vue'
import type { PlazaRole } from '../../../contract/characters/plaza.ts'
import { useLatest } from '../../kit/useLatest.ts'
import { useTimeout } from '../../kit/useTimeout.ts'
import { Refusal } from '../../shell/requests/replies.ts'
import { creatorQuery } from './authors.ts'
import { fetchRoles } from './plazaClient.ts'
import { isVoiced, type SortKey, sortPlazaRoles, withPosterPictures } from './roles.ts'
import { listCache } from './storedRecords.ts'
import type { Creator } from './useCreator.ts'
import type { PlazaRecords } from './usePlazaRecords.ts'

const PAGE_SIZE = 20
export const LARGE_PAGE = { page: 1, page_size: 100, sort: 'hot' }
const SEARCH_PAUSE_MS = 400

type Tab = Exclude<SortKey, 'mine'>

/** The lists of the page: the one being browsed, the pool for collections and rankings, and the user's own works. */
export function usePlazaList(records: PlazaRecords, creator: Creator) {
  const list = shallowRef<PlazaRole[]>([])
  const pool = shallowRef<PlazaRole[]>([])
  const ownWorks = shallowRef<PlazaRole[]>([])
  /** Tried from a ranking, a collection or an author's page: shown first when the list doesn't hold it. */
  const guests = shallowRef<PlazaRole[]>([])
  const ownWorksState = ref<'loading' | 'loaded' | 'failed'>('loading')
  const isLoading = ref(true)
  const isLoadingMore = ref(false)
  const hasMore = ref(false)
  const errorText = ref('')
  const sort = ref<Tab>('hot')
  const search = ref('')
  const isVoiceOnly = ref(false)

  const latestList = useLatest()
  const latestOwn = useLatest()
  const searchPause = useTimeout()
  /** The load whose pages are shown; a further page repeats its query, whatever has been typed since. */
  let shown = { sort: sort.value, search: '', page: 1, isLatest: () => false }

  const visible = computed(() => {
    const listed = list.value.filter(
      (role) => !records.hiddenIds.value.includes(role.id) && (!isVoiceOnly.value || isVoiced(role)),
    )
    // A guest is compared with the filtered list, so with the voice filter on, a guest without a
    // voice still stands in front.
    return [...guests.value.filter((guest) => listed.every(({ id }) => id !== guest.id)), ...listed]
  })
  // `visible` doesn't test guests against the hidden ids, so a guest that gets hidden has to leave
  // here. Restoring the hidden roles doesn't bring it back.
  watch(records.hiddenIds, (hidden) => {
    guests.value = guests.value.filter(({ id }) => !hidden.includes(id))
  })

  const prepared = (roles: PlazaRole[]) => withPosterPictures(records.withLocalCollections(roles))

  async function fetchPage({ sort: tab, search: q }: typeof shown, page: number) {
    // The free tab has no sort of its own in the query: it asks for the hot roles, and those with
    // a price are dropped from the reply.
    const query = { page, page_size: PAGE_SIZE, sort: tab === 'free' ? 'hot' : tab, ...(q && { q }) }
    const { items, error } = await fetchRoles(query)
    const kept = items && prepared(items.filter((role) => tab !== 'free' || !role.price))
    // Counts what arrived, before the price filter. If 20 roles come and 3 are free, `kept` has 3
    // but the page is full, so there may be more.
    return { kept, error, isFull: (items?.length ?? 0) >= PAGE_SIZE }
  }

  async function loadPlazaList() {
    // A load started by a tab change already reads the typed text, so a search still waiting would
    // only repeat it.
    searchPause.stop()
    const load = { sort: sort.value, search: search.value.trim(), page: 1, isLatest: latestList.begin() }
    shown = load
    errorText.value = ''
    // A further page that this load overtakes returns before it clears the flag, which would block
    // `loadMorePlazaList` for good.
    isLoadingMore.value = false
    const cache = listCache(load.sort, load.search)
    const cached = cache.read()
    // With cached roles on screen the refresh runs without a loading state.
    isLoading.value = cached.items.length === 0
    if (!isLoading.value) {
      list.value = prepared(cached.items)
      hasMore.value = cached.hasMore
    }

    // A thrown failure takes the same shape as a refused reply, so the code below handles both in
    // one way.
    const { kept, error, isFull } = await fetchPage(load, 1).catch((failure) => {
      console.warn('plaza: the list could not be loaded', failure)
      return { kept: undefined, error: '网络异常，请稍后重试', isFull: false }
    })
    const sorted = kept && sortPlazaRoles(kept, load.sort)
    // Written before the check for a newer load: the reply is still right for its own sort and
    // search, whatever is on screen now.
    if (sorted) cache.write(sorted, isFull)
    if (!load.isLatest()) return
    isLoading.value = false
    if (!sorted) {
      // With roles on screen, from the cache or an earlier load, a failure leaves them there and
      // shows no error.
      if (list.value.length === 0) errorText.value = error || '加载失败'
    } else if (load.page === 1) {
      // Else a further page has joined the cached one meanwhile
      list.value = sorted
      hasMore.value = isFull
    }
  }

  async function loadMorePlazaList() {
    if (isLoadingMore.value) return
    const load = shown
    isLoadingMore.value = true
    const next = await fetchPage(load, load.page + 1).catch(() => undefined) // The button stays for another try
    if (!load.isLatest()) return
    isLoadingMore.value = false
    if (!next?.kept) return
    // Counted only after success, so a failed try asks for the same page again. This is the object
    // in `shown`, and `loadPlazaList` reads the number to see whether it may still replace the
    // list.
    load.page++
    // Downloads move roles between pages
    const known = new Set(list.value.map(({ id }) => id))
    list.value = sortPlazaRoles([...list.value, ...next.kept.filter(({ id }) => !known.has(id))], load.sort)
    hasMore.value = next.isFull
  }

  async function loadCurationPool() {
    // An empty pool counts as not loaded, so the next call tries again after a failure.
    if (pool.value.length > 0) return
    const reply = await fetchRoles(LARGE_PAGE).catch(() => undefined) // The screens work on the list instead
    if (reply?.items) pool.value = records.withLocalCollections(reply.items)
  }

  /** All pages, since the my page has no way to ask for more. */
  async function loadOwnWorks() {
    const isLatest = latestOwn.begin()
    ownWorksState.value = 'loading'
    const owner = creatorQuery(creator.plazaCreatorUserId, creator.plazaCreatorName.value)
    const works = new Map<string, PlazaRole>()
    for (let page = 1; ; page++) {
      const reply = await fetchRoles({ page, page_size: PAGE_SIZE, sort: 'mine', ...owner }).catch(
        () => undefined,
      )
      // The newer load has set the state itself, so an overtaken one leaves without changing it.
      if (!isLatest()) return
      if (!reply?.items) {
        ownWorksState.value = 'failed'
        return
      }
      const before = works.size
      for (const role of reply.items.filter(creator.isOwnPlazaRole)) works.set(role.id, role)
      // Stops at the first page that adds fewer than 20 new own roles: 45 works take three pages
      // (20, 20, 5), and 40 take three as well, the last adding none. Counting the growth of the
      // map also ends the loop when a page only repeats known roles.
      if (works.size - before < PAGE_SIZE) break
    }
    // Assigned once all pages are in, so a failure halfway leaves the earlier works in place.
    ownWorks.value = sortPlazaRoles(prepared([...works.values()]), 'mine')
    ownWorksState.value = 'loaded'
  }

  /** One of them as it is published now. */
  async function findOwnWork(id: string) {
    await loadOwnWorks()
    // An overtaken load returns without an error and can leave the state at 'loading', so anything
    // but 'loaded' counts as unread.
    if (ownWorksState.value !== 'loaded') throw new Error('The own works could not be read')
    const role = ownWorks.value.find((one) => one.id === id)
    if (!role) throw new Refusal({ error: '这个角色已经在别处删除了' })
    return role
  }

  const allLists = [list, pool, ownWorks, guests]

  return {
    list,
    guests,
    visible,
    pool,
    curated: computed(() => (pool.value.length > 0 ? pool.value : list.value)),
    ownWorks,
    ownWorksState,
    isLoading,
    isLoadingMore,
    hasMore,
    errorText,
    sort,
    search,
    isVoiceOnly,
    loadPlazaList,
    loadMorePlazaList,
    loadCurationPool,
    loadOwnWorks,
    findOwnWork,
    chooseTab(tab: Tab) {
      if (tab === sort.value) return
      sort.value = tab
      // Emptied so that the old tab's roles don't stand under the new one, and so that a failed
      // load finds no roles and shows its error.
      list.value = []
      void loadPlazaList()
    },
    typeSearch(text: string) {
      search.value = text
      // `loadPlazaList` reads `search` when it runs, so it takes the text as it stands after the
      // pause.
      searchPause.start(SEARCH_PAUSE_MS, loadPlazaList)
    },
    clearSearch() {
      search.value = ''
      void loadPlazaList()
    },
    changeRole(id: string, fields: Partial<PlazaRole>) {
      for (const roles of allLists)
        roles.value = roles.value.map((role) => (role.id === id ? { ...role, ...fields } : role))
    },
    dropRole(id: string) {
      for (const roles of allLists) roles.value = roles.value.filter((role) => role.id !== id)
    },
  }
}

export type PlazaList = ReturnType<typeof usePlazaList>
