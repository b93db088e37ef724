import { defineAsyncComponent } from 'vue'
import type { Overlay } from '../overlays.ts'

export default [
  { name: 'page-guide', view: defineAsyncComponent(() => import('./PageGuide.vue')) },
] satisfies Overlay[]
