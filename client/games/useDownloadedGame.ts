import { type Ref, ref, watch } from 'vue'
import { gamesClient } from './gamesClient.ts'

const UNNAMED = '游戏'

/** The name of a downloaded game, and whether the service has it. A failed request changes neither. */
export function useDownloadedGame(id: Ref<string>) {
  const title = ref(UNNAMED)
  const isMissing = ref(false)

  async function lookUp(asked: string) {
    if (!asked) return // The route is being left
    title.value = UNNAMED
    isMissing.value = false
    const games = await gamesClient.list().catch(() => [])
    if (asked !== id.value) return
    title.value = games.find((game) => game.id === asked)?.name || UNNAMED
    const page = await gamesClient.open(asked).catch(() => undefined)
    if (asked === id.value) isMissing.value = page?.status === 404
  }

  watch(id, lookUp, { immediate: true })
  return { title, isMissing }
}
