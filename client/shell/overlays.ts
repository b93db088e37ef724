import type { Component } from 'vue'

/**
 * A layer that the root component draws above the screens: a guide, a notice, a panel. A subsystem lists its own in
 * `overlays.ts` in its folder, as the default export; nobody edits the root for it.
 */
export interface Overlay {
  name: string
  /** Use `defineAsyncComponent` for what isn't needed at the start. */
  view: Component
  /** Over the login page and the loading screen too; else only when logged in. */
  everywhere?: boolean
  /** Mounted only while this holds; reactive. Left out: always, and the layer shows itself when it has something. */
  isNeeded?: () => boolean
}

const lists = import.meta.glob<Overlay[]>(['../*/overlays.ts', './*/overlays.ts'], {
  eager: true,
  import: 'default',
})

export const overlays: Overlay[] = Object.values(lists).flat()
