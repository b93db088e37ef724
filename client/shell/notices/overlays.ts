import { lazyOverlay, type Overlay } from '../overlays.ts'
import { previewPicture } from './notices.ts'

export default [
  lazyOverlay(
    'image-preview',
    () => import('./ImagePreview.vue'),
    () => previewPicture.value !== '',
  ),
] satisfies Overlay[]
