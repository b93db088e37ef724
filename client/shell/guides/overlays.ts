/*
 * Lists the guides' two overlays, each loaded on demand. The profile guide shows while a shared
 * flag is set, and closing it clears that flag.
 */
import { defineAsyncComponent, h } from 'vue'
import type { Overlay } from '../overlays.ts'
import { router } from '../router.ts'
import { isProfileGuideShown } from './profileGuideState.ts'

const ProfileGuide = defineAsyncComponent(() => import('./ProfileGuide.vue'))

function closeProfileGuide() {
  isProfileGuideShown.value = false
  // A page guide that gave up polling behind an overlay starts again only on this event.
  window.dispatchEvent(new Event('rerev:overlay-free'))
}

export default [
  { name: 'page-guide', view: defineAsyncComponent(() => import('./PageGuide.vue')) },
  {
    name: 'profile-guide',
    view: () => h(ProfileGuide, { onClose: closeProfileGuide }),
    // A first meeting would play on beneath it
    isNeeded: () => isProfileGuideShown.value && !router.currentRoute.value.path.startsWith('/intro/'),
  },
] satisfies Overlay[]
