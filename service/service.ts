import { seedFirstUser } from './seeds/firstUser.ts'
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
  // One of two services that start together on an empty folder finds the user of the other
  service.store.transaction(() => seedFirstUser(service))
  return service
}
