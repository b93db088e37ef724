/*
 * Holds the state of the game centre and the actions on it, shared with the components below
 * through provide and inject. Creating it starts loading the list; the downloads and the status
 * line are computed from that load. Downloading and deleting change the service first and then
 * patch the loaded list, so the views follow without a second load. Failures end as toasts or as
 * the status text.
 */
import { computed, type InjectionKey, provide, reactive, ref } from 'vue'
import { useRouter } from 'vue-router'
import { injected } from '../../kit/injected.ts'
import { tabStorage } from '../../kit/storage.ts'
import { useLoad } from '../../kit/useLoad.ts'
import { askConfirm, showToast } from '../../shell/notices/notices.ts'
import { failureText, Refusal } from '../../shell/requests/replies.ts'
import { at } from '../../shell/requests/requestTable.ts'
import { gamesClient } from '../gamesClient.ts'
import {
  ALL_CATEGORIES,
  ALL_RANKS,
  type DownloadItem,
  downloadItems,
  drawAiGame,
  type GameCatalogueItem,
} from './catalogue.ts'

const LAST_PICK_KEY = 'zq-ai-last'

/** The error text: the service's own for a refusal; `lead` plus the reason for a request without a response. */
const wordsFor = (failure: unknown, fallback: string, lead = fallback) =>
  failure instanceof Refusal ? failure.message || fallback : `${lead}：${failureText(failure, '网络异常')}`

function createGameCentre() {
  const router = useRouter()
  const { data: entries, isLoading, failure, load: loadGameList } = useLoad(gamesClient.list, [])
  const downloadingId = ref('')

  // Builds a new list and new entry instead of changing them in place, which makes `downloads`
  // recompute. An unknown id changes nothing.
  function markInstalled(id: string, installed: boolean) {
    entries.value = entries.value.map((entry) => (entry.id === id ? { ...entry, installed } : entry))
  }

  async function downloadGame(item: DownloadItem) {
    if (downloadingId.value === item.id) return
    downloadingId.value = item.id
    try {
      await gamesClient.download(item.id)
      // Reached only once the request has succeeded, so a failed download leaves the game marked
      // as it was.
      markInstalled(item.id, true)
      showToast(`✅ 已下载「${item.name}」`, 'success')
      window.__addGameIcon?.(item)
    } catch (thrown) {
      showToast(wordsFor(thrown, '下载失败'), 'error')
    } finally {
      downloadingId.value = ''
    }
  }

  async function deleteGame({ id, name }: DownloadItem) {
    if (
      !(await askConfirm(`删除「${name}」？删除后可重新下载。`, {
        icon: '🗑️',
        title: '删除游戏',
        danger: true,
      }))
    )
      return
    try {
      await gamesClient.delete(id)
      markInstalled(id, false)
      window.__removeGameIcon?.(id)
      showToast(`已删除「${name}」`, 'success')
    } catch (thrown) {
      showToast(wordsFor(thrown, '删除失败'), 'error')
    }
  }

  const openAiGames = (game?: string) => void router.push({ path: '/ai-games', query: game ? { game } : {} })

  function openGameEntry(item: GameCatalogueItem) {
    // A download that isn't installed is only fetched by this tap; opening it takes another one
    // after `markInstalled` has run.
    if (item.kind === 'dl') void (item.installed ? router.push(at`/game/${item.id}`) : downloadGame(item))
    else if (item.kind === 'ai') openAiGames(item.id)
    else void router.push(`/widgets-game/${item.id}`)
  }

  function startRandomAiGame() {
    const id = drawAiGame(tabStorage.text(LAST_PICK_KEY), Math.random)
    // Stored before the navigation, so the next draw in this tab leaves this game out.
    tabStorage.setText(LAST_PICK_KEY, id)
    openAiGames(id)
  }

  void loadGameList()

  // `reactive` unwraps the refs and computed values inside, so components read `centre.downloads`
  // without `.value`.
  return reactive({
    tab: '推荐' as '推荐' | '排行' | '分类',
    searchText: '',
    rankingChip: ALL_RANKS,
    categoryChip: ALL_CATEGORIES,
    downloads: computed(() => downloadItems(entries.value)),
    downloadingId,
    status: computed(() => {
      // Loading comes before failure, so a retry shows progress instead of the old error. An empty
      // text means there is nothing to report.
      if (isLoading.value) return '正在同步游戏列表…'
      return failure.value ? wordsFor(failure.value, '游戏列表没拉到，下拉重试', '无法连接') : ''
    }),
    openGameEntry,
    openAiGames,
    deleteGame,
    startRandomAiGame,
  })
}

const centreKey: InjectionKey<ReturnType<typeof createGameCentre>> = Symbol('game centre')

/**
 * Has to run during a component's setup, as `provide` and `useRouter` depend on it. Each call
 * makes a separate centre with its own load.
 */
export function provideGameCentre() {
  const centre = createGameCentre()
  provide(centreKey, centre)
  return centre
}

export const useGameCentre = () => injected(centreKey)
