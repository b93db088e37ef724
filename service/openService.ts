import { seedFirstStart } from './seeds/firstStart.ts'
import type { Service } from './service.ts'
import { settingsFrom } from './settings.ts'
import { undoLog } from './store/archive/undoLog.ts'
import { Store } from './store/store.ts'

export function openService(environment: NodeJS.ProcessEnv): Service {
  const settings = settingsFrom(environment)
  const service = { store: new Store(settings.dataFolder), settings, now: () => Date.now() }
  service.store.use(undoLog).undoKilledRestores()
  seedFirstStart(service)
  return service
}
