// The part of the client that needs a login: router, frame, and what the subsystems add. The login page loads none of it.
import type { App } from 'vue'
import type { Overlay } from '../overlays.ts'
import { router } from '../router.ts'
import { runStep, type Session, type SessionSteps } from '../steps.ts'

export { default as Frame } from './Frame.vue'

export const overlays = Object.values(
  import.meta.glob<Overlay[]>(['../../**/overlays.ts', '!../overlays.ts'], {
    eager: true,
    import: 'default',
  }),
).flat()

const sessionSteps = Object.values(
  import.meta.glob<SessionSteps>('../../**/sessionSteps.ts', { eager: true, import: 'default' }),
)

export function runSessionSteps(moment: keyof SessionSteps, session: Session) {
  for (const steps of sessionSteps) runStep(() => steps[moment]?.(session))
}

/** Opens the screen that the address names. */
export function attachRouter(app: App) {
  window.__rerevRouter = router
  app.use(router)
}
