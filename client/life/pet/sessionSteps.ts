/*
 * Sends the pet its login signal on entry, 1.2 seconds late for a restored session.
 */
import type { SessionSteps } from '../../shell/steps.ts'

const GREETING_AFTER_RESTORE_MS = 1200

export default {
  entered: ({ isRestored }) =>
    setTimeout(() => window.__petNotify?.('login'), isRestored ? GREETING_AFTER_RESTORE_MS : 0),
} satisfies SessionSteps
