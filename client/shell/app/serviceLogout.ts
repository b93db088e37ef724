import { deviceStorage } from '../../kit/storage.ts'
import { sleep } from '../../kit/time.ts'
import { sendOnce } from '../requests/send.ts'

/** Set while the service hasn't heard of a logout: its cookie still opens the account. */
const UNHEARD = 'rerev_logout_unheard'
const LONGEST_WAIT_MS = 3000

/** For a login that may be left half-way: unless it is finished, the next start ends it. */
export const expectLogout = () => deviceStorage.setText(UNHEARD, '1')
const isUnheard = () => deviceStorage.text(UNHEARD) !== undefined
/** A new login replaces the cookie, and a late logout would end it. */
export const forgetLogout = () => deviceStorage.remove(UNHEARD)

async function tell() {
  try {
    const signal = AbortSignal.timeout(LONGEST_WAIT_MS)
    const response = await sendOnce(['sets', 'POST', '/api/server/logout', {}], signal)
    if (response.ok) forgetLogout()
  } catch {
    // `finishLogout` makes up for it
  }
}

/** Ends the login in the service, as far as that can be reached. */
export async function logOutOfService() {
  expectLogout()
  await tell()
}

/** Goes on telling the service of a logout until it has heard. */
export async function finishLogout() {
  while (isUnheard()) {
    await tell()
    if (isUnheard()) await sleep(LONGEST_WAIT_MS)
  }
}
