import { cachePut } from '../stores/answerCache.ts'
import { forgetUser } from '../stores/userStore.ts'
import { clearAccountLocalData } from './accountWipe.ts'
import { logOutOfService } from './serviceLogout.ts'

/** Ends the login on this device and starts anew at the login page. Chats and characters stay. */
export async function logOut() {
  await logOutOfService() // The device forgets the login in any case
  clearAccountLocalData()
  cachePut('token', '')
  cachePut('username', '')
  forgetUser()
  location.hash = '#/' // The next user starts on the home screen
  location.reload()
}
