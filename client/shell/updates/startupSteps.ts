/*
 * Gives the phone application a global function that opens the manual installation prompt, and
 * looks for an announcement 90 seconds after mounting. A failed look is only logged.
 */
import type { StartupSteps } from '../steps.ts'
import { updateState } from './updateState.ts'

declare global {
  interface Window {
    /** For the phone application, when a package is waiting. */
    showManualInstall: () => void
  }
}

const ANNOUNCEMENT_AFTER_MS = 90_000

window.showManualInstall = () => {
  updateState.isManualInstallShown = true
}

function announce() {
  import('./announcement.ts')
    .then(({ checkAnnouncement }) => checkAnnouncement())
    .catch((failure) => console.warn('公告检查失败', failure))
}

export default { mounted: () => setTimeout(announce, ANNOUNCEMENT_AFTER_MS) } satisfies StartupSteps
