import type { PaidServiceKind } from '../../../contract/money/paidServices.ts'
import type { Service } from '../../service.ts'
import { lives } from '../../store/life/lives.ts'
import { lifeKeeper } from '../life/keeper.ts'
import { momentPlans } from '../moments/plans.ts'
import { proactivePlans } from '../proactive/plans.ts'

/** A feature that charges by the day, as the list of paid services needs it. A key is a slug or a bare agent id. */
interface PaidService {
  /** The characters for which it is charging now. */
  running: (account: number) => string[]
  /** Turns it off for one of them. Runs inside a transaction. */
  stop: (account: number, key: string) => unknown
}

/** Each feature that charges by the day has its entry here. */
export const paidServices: Partial<Record<PaidServiceKind, (service: Service) => PaidService>> = {
  life: (service) => ({ running: service.store.use(lives).paid, stop: lifeKeeper(service).disable }),
  moments: momentPlans,
  proactive: proactivePlans,
}
