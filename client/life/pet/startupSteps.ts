// Lets the desk pet notice what its user taps and when nobody is there. Its state is loaded on first use.
import type { StartupSteps } from '../../shell/steps.ts'
import { userStore } from '../../shell/stores/userStore.ts'

declare global {
  interface Window {
    __petNotify?: (kind: string, arg?: string) => void
    __stopPetWatch?: () => void
  }
}

const IDLE_CHECK_MS = 60_000

const ignore = () => {} // Everything else goes on without the pet

function onTap(event: Event) {
  if (!userStore.loggedIn) return // The login page shows no pet
  import('./noticeTap.ts').then(({ noticeTap }) => noticeTap(event)).catch(ignore)
}

function checkIdle() {
  if (userStore.loggedIn) import('./petState.ts').then((pet) => pet.checkIdle()).catch(ignore)
}

export default {
  mounted() {
    window.__petNotify = (kind, arg) =>
      void import('./petState.ts').then((pet) => pet.petNotify(kind, arg)).catch(ignore)
    document.addEventListener('click', onTap, true)
    const timer = setInterval(checkIdle, IDLE_CHECK_MS)
    window.__stopPetWatch = () => {
      document.removeEventListener('click', onTap, true)
      clearInterval(timer)
    }
  },
} satisfies StartupSteps
