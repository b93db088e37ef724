/*
 * Registers the agents page's notice line, shown while `pageNotice` holds text.
 */
import { lazyOverlay, type Overlay } from '../shell/overlays.ts'
import { pageNotice } from './pageNotice.ts'

export default [
  lazyOverlay(
    'agent-notice',
    () => import('./PageNoticeLine.vue'),
    () => pageNotice.value !== '',
  ),
] satisfies Overlay[]
