import { type Fields, textOf } from '../../../contract/fields.ts'
import { closePage } from '../../shell/app/liveTab.ts'
import { ownsRecords } from '../../shell/app/recordOwner.ts'
import { saveAuthToken } from '../../shell/requests/loginTokens.ts'

/**
 * A reset ends all logins of the number's account and opens a new one, perhaps for another user than before. Stores
 * it for the reload that must follow; false when the reply brings none. `name` is stored as the user name.
 */
export function takeResetLogin(reply: Fields, phone: string, name = phone) {
  const token = textOf(reply.access_token)
  if (!token) return false
  if (!ownsRecords(saveAuthToken(token, name))) closePage()
  return true
}
