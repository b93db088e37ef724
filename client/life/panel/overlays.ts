import { defineAsyncComponent } from 'vue'
import type { Overlay } from '../../shell/overlays.ts'
import { chatInfo } from '../../shell/stores/chatInfo.ts'

export default [
  {
    name: 'lifepanel',
    view: defineAsyncComponent(() => import('./RootLifePanel.vue')),
    isNeeded: () => chatInfo.value.slug !== '',
  },
] satisfies Overlay[]
