// npm run operator: redeem codes, feedback and reviews. It works on the data folder, also while the service runs.
import { loadEnvFile } from './envFile.ts'
import { runCommand, WrongCommand } from './families/support/commands.ts'
import { openStore } from './openStore.ts'
import { settingsFrom } from './settings.ts'
import { startOrExplain } from './wrongSetting.ts'

const store = startOrExplain(() => openStore(settingsFrom(loadEnvFile(process.env))))
try {
  console.log(runCommand(store, process.argv.slice(2)))
} catch (failure) {
  if (!(failure instanceof WrongCommand)) throw failure
  console.error(failure.message)
  process.exitCode = 1
} finally {
  store.close()
}
