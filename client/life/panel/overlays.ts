import { defineAsyncComponent } from 'vue'
import type { Overlay } from '../../shell/overlays.ts'
import { chatInfo } from '../../shell/stores/chatInfo.ts'

export default [
  {
    name: 'lifepanel',
    view: defineAsyncComponent(() => import('./RootLifePanel.vue')),
    // The private chat brings a panel of its own
    isNeeded: () => chatInfo.value.slug !== '' && chatInfo.value.type !== 'agent',
  },
] satisfies Overlay[]
