/*
 * Holds the shared state that decides which compliance overlay is shown. A consent request carries
 * the resolve function of its own promise, so openConsent puts it into the ref and settleConsent
 * takes it out and answers.
 */
import { ref, shallowRef } from 'vue'
import { userStore } from '../stores/userStore.ts'
import type { ConsentAnswer, ConsentText } from './consentLog.ts'

interface ConsentRequest extends ConsentText {
  itemKey: string
  resolve: (answer: ConsentAnswer) => void
}

export const isAgeAsked = ref(false)
export const isReminderShown = ref(false)
export const consentRequest = shallowRef<ConsentRequest>()

export const announceOverlayFree = () => window.dispatchEvent(new Event('rerev:overlay-free'))

/** Gives the waiting request its answer. */
export function settleConsent(isAgreed: boolean) {
  if (!consentRequest.value) return
  const { itemKey, resolve } = consentRequest.value
  // Emptied before the answer goes out, so a request is answered once and a second call finds
  // nothing.
  consentRequest.value = undefined
  resolve(isAgreed ? { ok: true, checked: true, itemKey } : { ok: false, itemKey })
}

/** One request at a time: a pending one counts as refused. */
export function openConsent(itemKey: string, text: ConsentText): Promise<ConsentAnswer> {
  settleConsent(false)
  return new Promise((resolve) => {
    consentRequest.value = { ...text, itemKey, resolve }
    // Without a login the request is refused at once, so the caller isn't left waiting.
    if (!userStore.loggedIn) settleConsent(false)
  })
}
