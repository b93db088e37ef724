import { files } from '../files.ts'
import { schema } from '../schema.ts'
import type { Store } from '../store.ts'
import { archivedTables } from './archivedTables.ts'
import { chatFilePurposes, chatTables, settingTables } from './tableRules.ts'

/** Removes parts of an account's data. The account, its balances and its claims always stay. */
export function erasure(store: Store) {
  const { db } = store
  store.use(files) // It clears the disk after the commit
  const owned = store.use(schema).accountTables()
  const content = store.use(archivedTables).map(({ name }) => name)
  const chats = owned.filter(
    ({ name, columns }) => chatTables.includes(name) && columns.includes('character_id'),
  )
  const talkedTo = db.prepare(
    chats
      .map(({ name, ofAccount }) => `select distinct character_id from "${name}" where ${ofAccount}`)
      .join(' union '),
  )

  const removeFiles = db.prepare('delete from file where account_id = ? and purpose = ?')

  function empty(account: number, names: string[]) {
    store.transaction(() => {
      for (const { name, ofAccount } of owned)
        if (names.includes(name)) db.prepare(`delete from "${name}" where ${ofAccount}`).run(account)
    })
  }

  return {
    /** Gives the number of characters that had a conversation. */
    clearChats(account: number) {
      const cleared = talkedTo.all(account).length
      store.transaction(() => {
        empty(account, chatTables)
        for (const purpose of chatFilePurposes) removeFiles.run(account, purpose)
      })
      return cleared
    },
    /** A character's files go with it; the others, such as the user's avatar, belong to the settings. */
    reset(account: number) {
      const kept = [...settingTables, 'file']
      empty(account, [...content.filter((name) => !kept.includes(name)), 'credit_entry', 'seeded_row'])
    },
    wipe: (account: number) =>
      empty(account, [...content, 'credit_entry', 'seeded_row', 'failure', 'model_call']),
  }
}
