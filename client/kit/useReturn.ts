import { onScopeDispose } from 'vue'

/** Calls `step` when the page comes to the front again, since other devices may have changed things meanwhile. */
export function useReturn(step: () => void) {
  const look = () => document.hidden || step()
  document.addEventListener('visibilitychange', look)
  onScopeDispose(() => document.removeEventListener('visibilitychange', look))
}
