import { lazyOverlay } from '../overlays.ts'
import type { StartupSteps } from '../steps.ts'
import { chatcardNotice, watchChatcard } from './chatcard.ts'
import { entry, question } from './notices.ts'
import Toasts from './Toasts.vue'

export default {
  mounted: watchChatcard,
  overlays: [
    lazyOverlay(
      'questions',
      () => import('./Questions.vue'),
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
