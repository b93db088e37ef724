import { deviceStorage } from '../kit/storage.ts'
import type { SessionSteps } from '../shell/steps.ts'

const REMOVED = 'rerev_removed_messages_'

export default {
  /** The page may have ended before the service heard of what was taken back, and that chat may never be opened again. */
  async ready() {
    const untold = deviceStorage.keys().filter((key) => key.startsWith(REMOVED))
    if (untold.length === 0) return
    const { privateHistoryOf } = await import('./history/historyStore.ts')
    for (const key of untold) privateHistoryOf(key.slice(REMOVED.length)).tellRemoved()
  },
} satisfies SessionSteps
