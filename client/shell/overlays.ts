import { type AsyncComponentLoader, type Component, defineAsyncComponent } from 'vue'

/**
 * A layer that the root component draws above the screens: a guide, a notice, a panel. A subsystem lists its own as the
 * default export of an `overlays.ts` in its folder. They are loaded after the login and drawn while it lasts.
 */
export interface Overlay {
  name: string
  view: Component
  /** Mounted only while this holds; reactive. Left out: always, and the layer shows itself when it has something. */
  isNeeded?: () => boolean
}

/** An overlay that is loaded when `isCalledFor` first holds. It stays mounted, so that it can close with a transition. */
export function lazyOverlay(name: string, load: AsyncComponentLoader, isCalledFor: () => boolean): Overlay {
  let wasCalledFor = false
  return {
    name,
    view: defineAsyncComponent(load),
    isNeeded() {
      wasCalledFor ||= isCalledFor()
      return wasCalledFor
    },
  }
}
