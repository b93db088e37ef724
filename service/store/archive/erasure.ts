import { setImmediate as nextTurn } from 'node:timers/promises'
import { files } from '../files.ts'
import { quoted, schema } from '../schema.ts'
import type { Store } from '../store.ts'
import { archivedTables } from './archivedTables.ts'
import { chatFilePurposes, chatTables, longTables, settingTables } from './tableRules.ts'

const BATCH_ROWS = 1000

/** Removes parts of an account's data. The account, its balances and its claims always stay. */
export function erasure(store: Store) {
  const { db } = store
  store.use(files) // It clears the disk after the commit
  const owned = store.use(schema).accountTables()
  const content = store.use(archivedTables).map(({ name }) => name)
  const talkedTo = db.prepare(`
    select count(*) as count from character where account_id = ?
      and (${chatTables.map((name) => `exists (select 1 from ${name} where character_id = character.id)`).join(' or ')})`)
  const removeFiles = db.prepare('delete from file where account_id = ? and purpose = ?')

  function empty(account: number, names: string[]) {
    store.transaction(() => {
      for (const { name, ofAccount } of owned)
        if (names.includes(name)) db.prepare(`delete from "${name}" where ${ofAccount}`).run(account)
    })
  }

  return {
    /** The number of characters that have a conversation. */
    talkedTo: (account: number) => Number(talkedTo.get(account)?.count),
    /** Empties the long tables in batches, so that the transaction which removes the rest doesn't hold up other requests. */
    async emptyLongTables(account: number, names = longTables) {
      for (const { name, primaryKey, ofAccount } of owned) {
        if (!names.includes(name) || !longTables.includes(name)) continue
        const key = quoted(primaryKey)
        const batch = db.prepare(
          `delete from "${name}" where (${key}) in (select ${key} from "${name}" where ${ofAccount} limit ${BATCH_ROWS})`,
        )
        while (batch.run(account).changes === BATCH_ROWS) await nextTurn()
      }
    },
    clearChats(account: number) {
      store.transaction(() => {
        empty(account, chatTables)
        for (const purpose of chatFilePurposes) removeFiles.run(account, purpose)
      })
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
