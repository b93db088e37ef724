import { openStore } from './openStore.ts'
import { seedFirstStart } from './seeds/firstStart.ts'
import type { Service } from './service.ts'
import { settingsFrom } from './settings.ts'
import { appSettings } from './store/accounts/appSettings.ts'
import { branches } from './store/archive/standing/branches.ts'
import { undoLog } from './store/archive/undoLog.ts'
import { WrongSetting } from './wrongSetting.ts'

/** An unknown zone counts as UTC without a word, so that the characters sleep by day. */
function checkTimeZone(environment: NodeJS.ProcessEnv) {
  if (environment.TZ === '') delete environment.TZ // Else it would be UTC, not the machine's
  const isKnown = Intl.DateTimeFormat().resolvedOptions().timeZone || new Date().getTimezoneOffset() !== 0
  // The system reads "UTC+8" as eight hours behind, and "+08:00" as no difference at all
  const isDifference = /^(utc|gmt)?[+-]/i.test(environment.TZ ?? '')
  if (environment.TZ && (!isKnown || isDifference))
    throw new WrongSetting('TZ must name a time zone, like Asia/Shanghai.')
}

export function openService(environment: NodeJS.ProcessEnv): Service {
  checkTimeZone(environment)
  const settings = settingsFrom(environment)
  const service = { store: openStore(settings), settings, now: () => Date.now() }
  service.store.holdFolder()
  service.store.use(undoLog).undoKilledRestores()
  // After the undo, which may bring back a record as an earlier version stored it
  service.store.use(appSettings).encryptClearKeys()
  service.store.use(branches).beginAll()
  seedFirstStart(service)
  return service
}
