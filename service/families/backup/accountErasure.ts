import { rmSync } from 'node:fs'
import { bulkWork } from '../../bulkWork.ts'
import { backupCloud } from '../../outside/backupCloud.ts'
import { forgetTexts } from '../../outside/outbox.ts'
import { seedOfficialCharacter } from '../../seeds/characters.ts'
import type { Service } from '../../service.ts'
import { accounts } from '../../store/accounts/accounts.ts'
import { knownContacts } from '../../store/accounts/knownContacts.ts'
import { type AccountErasure, erasure } from '../../store/archive/erasure.ts'
import { incomingFolder } from '../../store/archive/restoration.ts'
import { characters } from '../../store/characters/characters.ts'
import { voices } from '../../store/characters/voices.ts'
import { localDay } from '../../store/localTime.ts'
import { conversations } from '../chat/conversations.ts'
import { silenceRoles } from '../plaza/deletedVoices.ts'
import { roleFiles } from '../plaza/roleFiles.ts'

/**
 * Clears, resets, wipes or deletes an account. A failed run may be retried; one interrupted by a crash is finished at
 * the next start.
 */
export function eraseAccount(service: Service, account: number, kind: AccountErasure) {
  const { store } = service
  const erase = store.use(erasure)

  /** Replies that are still being written were paid for. */
  function refundReplies() {
    for (const character of store.use(characters).list(account)) conversations(service).withdraw(character)
  }

  const rememberClaims = () => {
    const owner = store.use(accounts).byId(account)
    if (owner) store.use(knownContacts).remember(account, owner, localDay(service.now()))
  }

  /** Before the rows: should this fail, there is still a whole account with which to try again. */
  async function removeOutsideStore() {
    await backupCloud(service, account).removeAll()
    const { phone, email } = store.use(accounts).byId(account) ?? {}
    forgetTexts(service, [phone ?? [], email ?? []].flat())
    // Other users' public roles may speak in the account's voices
    for (const { id, is_mine } of store.use(voices).listedFor(account)) if (is_mine) silenceRoles(service, id)
  }

  return store.use(bulkWork).run(account, async () => {
    erase.open(account, kind)
    try {
      if (kind === 'delete') await removeOutsideStore()
      refundReplies()
      if (kind === 'delete') store.transaction(rememberClaims)
      await erase.thinOut(kind, account)
      store.transaction(() => {
        refundReplies() // A messenger may have begun another meanwhile
        erase.finish(kind, account)
        if (kind === 'reset') seedOfficialCharacter(service, account)
        erase.close(account)
      })
    } catch (failure) {
      // The user is told and goes on, so the next start must not erase what is written from now on
      erase.close(account)
      throw failure
    }
    if (kind !== 'delete') return
    roleFiles(service).forgetAccount(account)
    store.emptyLog()
  })
}

/** At the start: removes the files that a killed restore had unpacked, and finishes the erasures that were killed. */
export function cleanUpAfterKill(service: Service) {
  rmSync(incomingFolder(service.store), { recursive: true, force: true })
  for (const { account, kind } of service.store.use(erasure).unfinished())
    eraseAccount(service, account, kind).catch(console.error)
}
