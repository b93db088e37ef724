import { seedFirstStart } from './seeds/firstStart.ts'
import type { Service } from './service.ts'
import { settingsFrom } from './settings.ts'
import { appSettings } from './store/accounts/appSettings.ts'
import { branches } from './store/archive/standing/branches.ts'
import { undoLog } from './store/archive/undoLog.ts'
import { Store } from './store/store.ts'

export function openService(environment: NodeJS.ProcessEnv): Service {
  const settings = settingsFrom(environment)
  const service = { store: new Store(settings.dataFolder, settings.keyFile), settings, now: () => Date.now() }
  service.store.use(undoLog).undoKilledRestores()
  // After the undo, which may bring back a record as an earlier version stored it
  service.store.use(appSettings).encryptClearKeys()
  service.store.use(branches).beginAll()
  seedFirstStart(service)
  return service
}
