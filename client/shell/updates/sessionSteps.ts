/*
 * Starts both update checks side by side when the session is ready; a failed one is logged and
 * doesn't stop the other.
 */
import type { SessionSteps } from '../steps.ts'

export default {
  ready() {
    const checks = [
      import('./appUpdate.ts').then(({ checkAppUpdate }) => checkAppUpdate()),
      import('./frontendUpdate.ts').then(({ checkFrontendUpdate }) => checkFrontendUpdate()),
    ]
    for (const check of checks) check.catch((failure) => console.warn('更新检查失败', failure))
  },
} satisfies SessionSteps
