/** Who came in, and how. */
export interface Session {
  username: string
  /** What the user logged in with. */
  phone: string
  token: string
  /** Found at the start; else somebody has just come through the login page. */
  isRestored: boolean
}

type Step = (session: Session) => void

const entered: Step[] = []
const ready: Step[] = []

/** Runs `step` whenever somebody is logged in from now on, before anything about them has been loaded. */
export const onSessionEntered = (step: Step) => void entered.push(step)

/** Runs `step` once name, picture and balance of the user who came in have been asked for. */
export const onSessionReady = (step: Step) => void ready.push(step)

const run = (steps: Step[], session: Session) => {
  for (const step of steps) {
    try {
      step(session)
    } catch (failure) {
      console.error('A step after the login failed', failure)
    }
  }
}

export const sessionEntered = (session: Session) => run(entered, session)
export const sessionReady = (session: Session) => run(ready, session)
