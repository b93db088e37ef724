import { defineAsyncComponent, h } from 'vue'
import type { Overlay } from '../overlays.ts'
import { isProfileGuideShown } from './profileGuideState.ts'

const ProfileGuide = defineAsyncComponent(() => import('./ProfileGuide.vue'))

function closeProfileGuide() {
  isProfileGuideShown.value = false
  window.dispatchEvent(new Event('rerev:overlay-free'))
}

export default [
  { name: 'page-guide', view: defineAsyncComponent(() => import('./PageGuide.vue')) },
  {
    name: 'profile-guide',
    view: () => h(ProfileGuide, { onClose: closeProfileGuide }),
    isNeeded: () => isProfileGuideShown.value,
  },
] satisfies Overlay[]
