import type { SessionSteps } from '../steps.ts'
import { isProfileGuideShown } from './profileGuideState.ts'

const PROFILE_GUIDE_AFTER_MS = 60_000

let timer: ReturnType<typeof setTimeout> | undefined

export default {
  async ready() {
    // The previous login's pending guide may not apply to this one
    clearTimeout(timer)
    isProfileGuideShown.value = false
    const { readSettings } = await import('../settings.ts')
    const settings = await readSettings().catch(() => undefined) // Asked again at the next start
    if (settings?.first_launch !== true) return
    timer = setTimeout(() => {
      isProfileGuideShown.value = true
    }, PROFILE_GUIDE_AFTER_MS)
  },
} satisfies SessionSteps
