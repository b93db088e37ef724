import { onMounted, onScopeDispose } from 'vue'
import { checkIdle, petNotify, recordIdle } from '../../life/pet/petState.ts'

declare global {
  interface Window {
    __petNotify: (kind: string, arg?: string) => void
    __stopPetWatch?: () => void
  }
}

const IDLE_CHECK_MS = 60_000
const REMARK_CHANCE = 0.12

/** Lets the desk pet notice what its user taps and when nobody is there. */
export function usePetWatch() {
  window.__petNotify = (kind, arg) => {
    try {
      petNotify(kind, arg)
    } catch {
      // A chat goes on without its pet
    }
  }

  const noticeTap = ({ target }: Event) => {
    recordIdle()
    const button = target instanceof Element ? target.closest('button, a, [role="button"]') : null
    if (!button || Math.random() >= REMARK_CHANCE) return
    const label = button.getAttribute('aria-label') || button.textContent.trim() || button.className
    petNotify('route', Array.from(label).slice(0, 6).join('')) // An emoji stays whole
  }

  onMounted(() => {
    document.addEventListener('click', noticeTap, true)
    const timer = setInterval(checkIdle, IDLE_CHECK_MS)
    window.__stopPetWatch = () => {
      document.removeEventListener('click', noticeTap, true)
      clearInterval(timer)
    }
  })
  onScopeDispose(() => window.__stopPetWatch?.())
}
