// Lets the desk pet notice what its user taps and when nobody is there.

import { firstCharacters } from '../../kit/firstCharacter.ts'
import type { StartupSteps } from '../../shell/steps.ts'
import { userStore } from '../../shell/stores/userStore.ts'

declare global {
  interface Window {
    __petNotify?: (kind: string, arg?: string) => void
    __stopPetWatch?: () => void
  }
}

const IDLE_CHECK_MS = 60_000
const REMARK_CHANCE = 0.12

/** The pet's state is loaded on first use. */
function withPet(use: (pet: typeof import('./petState.ts')) => void) {
  import('./petState.ts').then(use).catch(() => {}) // Everything else goes on without the pet
}

const notify = (kind: string, arg?: string) => withPet((pet) => pet.petNotify(kind, arg))

function noticeTap({ target }: Event) {
  if (!userStore.loggedIn) return // The login page shows no pet
  withPet((pet) => pet.recordIdle())
  const button = target instanceof Element ? target.closest('button, a, [role="button"]') : null
  if (!button || Math.random() >= REMARK_CHANCE) return
  const label = button.getAttribute('aria-label') || button.textContent.trim() || button.className
  notify('route', firstCharacters(label, 6)) // An emoji stays whole
}

function checkIdle() {
  if (userStore.loggedIn) withPet((pet) => pet.checkIdle())
}

export default {
  mounted() {
    window.__petNotify = notify
    document.addEventListener('click', noticeTap, true)
    const timer = setInterval(checkIdle, IDLE_CHECK_MS)
    window.__stopPetWatch = () => {
      document.removeEventListener('click', noticeTap, true)
      clearInterval(timer)
    }
  },
} satisfies StartupSteps
