import { askBeforeDiscarding, holdsUnsaved } from '../../kit/unsaved.ts'
import { lazyOverlay } from '../overlays.ts'
import type { StartupSteps } from '../steps.ts'
import { watchChatcard } from './chatcardWatch.ts'
import { tellOfLostChanges } from './lostChanges.ts'
import { askConfirm, entry, question } from './notices.ts'
import { PlainQuestions } from './plainQuestions.ts'
import Toasts from './Toasts.vue'

const discarding = { icon: '✏️', title: '不保存了吗？', confirm: '不保存', danger: true }

export default {
  mounted() {
    tellOfLostChanges()
    askBeforeDiscarding(() => askConfirm('写好的内容还没有保存，关掉就没有了。', discarding))
    // The browser's own question, before a reload or the end of the tab
    window.addEventListener('beforeunload', (event) => holdsUnsaved() && event.preventDefault())
    watchChatcard()
  },
  overlays: [
    lazyOverlay(
      'questions',
      // The dialogs can't be fetched while the service is down, and logging out must work even then
      () => import('./Questions.vue').catch(() => PlainQuestions),
      () => question.show || entry.show,
    ),
    { name: 'toasts', view: Toasts },
  ],
} satisfies StartupSteps
