// Subsystems hook into start-up and login through files that are found by name, so nobody has to edit the root.
import { recordError } from './errorLog.ts'
import type { Overlay } from './overlays.ts'

/**
 * The default export of a `startupSteps.ts`: what happens whether or not anybody is logged in. The file and all it
 * imports are loaded with the login page, so it keeps to timers and listeners and brings the rest with `import()`.
 */
export interface StartupSteps {
  /** Runs once, when the root is mounted. */
  mounted?: () => unknown
  /** Drawn over the loading screen and the login page too. */
  overlays?: Overlay[]
}

/** Who logged in, and how. */
export interface Session {
  username: string
  /** What the user logged in with. */
  phone: string
  token: string
  /** Restored from storage at start-up, as opposed to a fresh login. */
  isRestored: boolean
}

/** The default export of a `sessionSteps.ts`: what happens at each login. The file is loaded with the home screen. */
export interface SessionSteps {
  /** Somebody is logged in; their name and balance may still be on their way. */
  entered?: (session: Session) => unknown
  /** Name, picture and balance have been asked for. */
  ready?: (session: Session) => unknown
}

/** Starts a step without waiting for it. One that fails is logged and holds up nothing else. */
export function runStep(step: () => unknown) {
  const run = async () => step()
  run().catch((failure: unknown) => {
    console.error(failure)
    recordError('main.start', failure)
  })
}
