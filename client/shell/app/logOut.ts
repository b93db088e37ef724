import { jsonPost } from '../../kit/jsonPost.ts'
import { cachePut } from '../stores/answerCache.ts'
import { forgetUser } from '../stores/userStore.ts'
import { clearAccountLocalData } from './accountWipe.ts'

const LONGEST_WAIT_MS = 3000

/** Ends the login on this device and starts anew at the login page. Chats and characters stay. */
export async function logOut() {
  await fetch('/api/server/logout', {
    ...jsonPost({}),
    signal: AbortSignal.timeout(LONGEST_WAIT_MS),
  }).catch(() => {}) // The device forgets the login all the same
  clearAccountLocalData()
  cachePut('token', '')
  cachePut('username', '')
  forgetUser()
  location.hash = '#/' // The next user starts on the home screen
  location.reload()
}
