import { adultsOnly } from '../../contract/account/identity.ts'
import type { Service } from '../service.ts'
import { identities } from '../store/accounts/identities.ts'
import { Refusal } from './refusal.ts'

/**
 * Refuses whom the identity check found to be a minor. A device may not have heard of the check yet, or hold another
 * answer or an older consent.
 */
export function assertAdult({ store, now }: Service, account: number, act: keyof typeof adultsOnly) {
  if (store.use(identities).isMinor(account, now())) throw new Refusal(403, adultsOnly[act])
}
