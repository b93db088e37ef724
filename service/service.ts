import { seedFirstStart } from './seeds/firstStart.ts'
import { type ServiceSettings, settingsFrom } from './settings.ts'
import { Store } from './store/store.ts'

/** What every family gets: the store, the settings of this process and the clock. */
export interface Service {
  store: Store
  settings: ServiceSettings
  now: () => number
}

export function openService(environment: NodeJS.ProcessEnv): Service {
  const settings = settingsFrom(environment)
  const service = { store: new Store(settings.dataFolder), settings, now: () => Date.now() }
  seedFirstStart(service)
  return service
}
