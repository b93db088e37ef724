/*
 * Runs `finishLogout` as the `mounted` step of the start.
 */
import { finishLogout } from '../app/serviceLogout.ts'
import type { StartupSteps } from '../steps.ts'

export default { mounted: finishLogout } satisfies StartupSteps
