/*
 * Registers the life panel as an overlay whose component is fetched only when it is first
 * rendered.
 */
import { defineAsyncComponent } from 'vue'
import { needsRootLifePanel } from '../../shell/frame/lifePanel.ts'
import type { Overlay } from '../../shell/overlays.ts'

export default [
  {
    name: 'lifepanel',
    view: defineAsyncComponent(() => import('./RootLifePanel.vue')),
    isNeeded: needsRootLifePanel,
  },
] satisfies Overlay[]
