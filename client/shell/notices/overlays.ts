import type { Overlay } from '../overlays.ts'
import ChatcardNotice from './ChatcardNotice.vue'
import ImagePreview from './ImagePreview.vue'
import Questions from './Questions.vue'
import Toasts from './Toasts.vue'

const overlays: Overlay[] = [
  { name: 'questions', view: Questions, everywhere: true },
  { name: 'toasts', view: Toasts, everywhere: true },
  { name: 'chatcard-notice', view: ChatcardNotice, everywhere: true },
  { name: 'image-preview', view: ImagePreview },
]

export default overlays
