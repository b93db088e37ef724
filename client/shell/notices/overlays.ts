import { defineAsyncComponent } from 'vue'
import type { Overlay } from '../overlays.ts'
import { chatcardNotice } from './chatcard.ts'
import { entry, previewPicture, question } from './notices.ts'
import Toasts from './Toasts.vue'

/** A layer is loaded when it is first called for. It stays, so that it can also leave with a movement. */
function once(isCalled: () => boolean) {
  let wasCalled = false
  return () => {
    wasCalled ||= isCalled()
    return wasCalled
  }
}

const overlays: Overlay[] = [
  {
    name: 'questions',
    view: defineAsyncComponent(() => import('./Questions.vue')),
    everywhere: true,
    isNeeded: once(() => question.show || entry.show),
  },
  { name: 'toasts', view: Toasts, everywhere: true },
  {
    name: 'chatcard-notice',
    view: defineAsyncComponent(() => import('./ChatcardNotice.vue')),
    everywhere: true,
    isNeeded: once(() => chatcardNotice.show),
  },
  {
    name: 'image-preview',
    view: defineAsyncComponent(() => import('./ImagePreview.vue')),
    isNeeded: once(() => previewPicture.value !== ''),
  },
]

export default overlays
