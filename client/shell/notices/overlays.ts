/*
 * Lists the overlays of the notices; each loads its component lazily and is tied to reactive state
 * for showing.
 */
import { lazyOverlay, type Overlay } from '../overlays.ts'
import { chatcardNotice } from './chatcard.ts'
import { previewPicture } from './notices.ts'

export default [
  lazyOverlay(
    'image-preview',
    () => import('./ImagePreview.vue'),
    () => previewPicture.value !== '',
  ),
  lazyOverlay(
    'chatcard-notice',
    () => import('./ChatcardNotice.vue'),
    () => chatcardNotice.show,
  ),
] satisfies Overlay[]
