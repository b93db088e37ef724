import { type Ref, ref, watch } from 'vue'
import { gamesClient } from './gamesClient.ts'

const UNNAMED = '游戏'

/** The name of a downloaded game, whether the service has it, and whether the service failed to say. */
export function useDownloadedGame(id: Ref<string>) {
  const title = ref(UNNAMED)
  const isMissing = ref(false)
  const hasFailed = ref(false)

  async function lookUp(asked: string) {
    if (!asked) return // The route is being left
    title.value = UNNAMED
    isMissing.value = false
    hasFailed.value = false
    const games = await gamesClient.list().catch(() => [])
    if (asked !== id.value) return
    title.value = games.find((game) => game.id === asked)?.name || UNNAMED
    const page = await gamesClient.open(asked).catch(() => undefined)
    if (asked !== id.value) return
    isMissing.value = page?.status === 404
    // The frame would show the raw error
    hasFailed.value = !page || page.status >= 500
  }

  watch(id, lookUp, { immediate: true })
  return { title, isMissing, hasFailed }
}
