/*
 * Registers the update layers as one overlay, open while an update, an installation prompt or an
 * announcement is set.
 */
import { lazyOverlay, type Overlay } from '../overlays.ts'
import { updateState as state } from './updateState.ts'

export default [
  lazyOverlay(
    'updates',
    () => import('./UpdateLayers.vue'),
    () => Boolean(state.updateInfo || state.isManualInstallShown || state.frontend || state.announcement),
  ),
] satisfies Overlay[]
