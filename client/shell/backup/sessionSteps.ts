import { sleep } from '../../kit/time.ts'
import type { SessionSteps } from '../steps.ts'
import { userStore } from '../stores/userStore.ts'

const RESTORED_LOGIN_WAIT_MS = 3000

export default {
  async entered({ isRestored, phone }) {
    if (isRestored) await sleep(RESTORED_LOGIN_WAIT_MS)
    else {
      // The offer comes first, or an empty new phone would become the newest backup
      const { offerRestore } = await import('./restoreOffer.ts')
      if (!(await offerRestore(phone))) return
    }
    const { runAutoBackup } = await import('./autoBackup.ts')
    if (userStore.loggedIn) await runAutoBackup()
  },
} satisfies SessionSteps
