import { accessSync, constants, existsSync, mkdirSync, readFileSync } from 'node:fs'
import { dirname } from 'node:path'
import type { ServiceSettings } from './settings.ts'
import { Store } from './store/store.ts'
import { isDiskFull, WrongSetting } from './wrongSetting.ts'

function check(wanted: string, use: () => void) {
  try {
    use()
  } catch (failure) {
    if (isDiskFull(failure)) throw failure
    throw new WrongSetting(`${wanted}: ${(failure as Error).message}`)
  }
}

/** The platform's own recursive form never ends where the system lets nobody make folders, as under /proc. */
function makeFolder(folder: string) {
  if (existsSync(folder)) return
  makeFolder(dirname(folder))
  mkdirSync(folder, { mode: 0o700 })
}

function checkFolder(setting: string, folder: string) {
  check(`${setting} must name a folder that this program may write`, () => {
    makeFolder(folder)
    accessSync(folder, constants.R_OK | constants.W_OK | constants.X_OK)
  })
}

/** Opens the store after a look at the places that the settings name, so that a wrong one is told at the start. */
export function openStore({ dataFolder, backupFolder, keyFile }: ServiceSettings): Store {
  checkFolder('DATA_DIR', dataFolder)
  checkFolder('BACKUP_DIR', backupFolder)
  const store = new Store(dataFolder, keyFile)
  check('ENCRYPTION_KEY_FILE must name a file that this program may read', () => {
    if (existsSync(store.keyFile)) readFileSync(store.keyFile)
  })
  return store
}
