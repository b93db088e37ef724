import type { Router } from 'vue-router'

/** One step back, or home when the screen was opened directly. */
export function leaveScreen(router: Router) {
  if (router.options.history.state.back) router.back()
  else void router.replace('/')
}
