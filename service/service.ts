import type { ServiceSettings } from './settings.ts'
import type { Store } from './store/store.ts'

/** What every family gets: the store, the settings of this process and the clock. */
export interface Service {
  store: Store
  settings: ServiceSettings
  now: () => number
}
