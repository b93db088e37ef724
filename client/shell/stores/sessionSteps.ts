import { runStep, type SessionSteps } from '../steps.ts'

/** The first screen is drawn by then. */
const PURGE_AFTER_MS = 1000

async function purgeOldSpeech() {
  const { purgeTtsCache } = await import('./speechCache.ts')
  await purgeTtsCache()
}

export default {
  ready: () => setTimeout(() => runStep(purgeOldSpeech), PURGE_AFTER_MS),
} satisfies SessionSteps
