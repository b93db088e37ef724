import { deviceStorage } from '../../kit/storage.ts'

export const OWNER = 'rerev_data_owner'
/** What the user has just logged in with, while the page starts anew for another account. */
export const NEW_LOGIN = 'rerev_new_login'

/** Before the id of an account whose records are still being brought in. */
export const ARRIVING = '>'
/** All marks are of one length, so that one can replace another in a full storage. */
export const ownerMark = (text: string) => text.padEnd(40)

/** Earlier versions only stored who was logged in, and a full storage may have had no room for the mark so far. */
export function markOwner(loggedIn = deviceStorage.text('zq_current_uid')) {
  const id = loggedIn?.trim()
  if (id && deviceStorage.text(OWNER) === undefined) deviceStorage.setText(OWNER, ownerMark(id))
}

/**
 * True when the records on this device are the account's. Those of nobody in particular become its own, and a token
 * without an id changes nothing.
 */
export function ownsRecords(id: string): boolean {
  if (!id) return true
  const owner = deviceStorage.text(OWNER)
  if (owner === undefined) deviceStorage.setText(OWNER, ownerMark(id))
  return owner === undefined || owner === ownerMark(id)
}
