import { lazyOverlay, type Overlay } from '../overlays.ts'
import { setConsentOpener } from './consentLog.ts'
import { consentRequest, isAgeAsked, isReminderShown, openConsent } from './state.ts'

// Not in a session step: the first screen may ask as soon as it is mounted
setConsentOpener(openConsent)

export default [
  lazyOverlay(
    'consent',
    () => import('./ConsentDialog.vue'),
    () => consentRequest.value !== undefined,
  ),
  lazyOverlay(
    'age',
    () => import('./AgeConfirmPopup.vue'),
    () => isAgeAsked.value,
  ),
  lazyOverlay(
    'usage',
    () => import('./UsageReminderPopup.vue'),
    () => isReminderShown.value,
  ),
] satisfies Overlay[]
