import { lazyOverlay } from '../overlays.ts'
import type { StartupSteps } from '../steps.ts'
import { chatcardNotice, watchChatcard } from './chatcard.ts'
import { tellOfLostChanges } from './lostChanges.ts'
import { entry, question } from './notices.ts'
import { PlainQuestions } from './plainQuestions.ts'
import Toasts from './Toasts.vue'

export default {
  mounted() {
    watchChatcard()
    tellOfLostChanges()
  },
  overlays: [
    lazyOverlay(
      'questions',
      // The dialogs can't be fetched while the service is down, and logging out must work even then
      () => import('./Questions.vue').catch(() => PlainQuestions),
      () => question.show || entry.show,
    ),
    { name: 'toasts', view: Toasts },
    lazyOverlay(
      'chatcard-notice',
      () => import('./ChatcardNotice.vue'),
      () => chatcardNotice.show,
    ),
  ],
} satisfies StartupSteps
