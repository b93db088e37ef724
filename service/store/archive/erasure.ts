import { setImmediate as nextTurn } from 'node:timers/promises'
import { accounts } from '../accounts/accounts.ts'
import { characters } from '../characters/characters.ts'
import { files } from '../files.ts'
import { credits } from '../money/credits.ts'
import { quoted, schema } from '../schema.ts'
import type { Store } from '../store.ts'
import { archivedTables } from './archivedTables.ts'
import { endedCharacters } from './endedCharacters.ts'
import { chatTables, isChatFile, settingTables } from './tableRules.ts'
import { keyColumnsOf } from './undoLog.ts'
import { withdrawals } from './withdrawals.ts'

const BATCH_ROWS = 250

/** Of a whole account: its chat histories, all but its settings and money, all but its money, or everything. */
export type AccountErasure = 'clear' | 'reset' | 'wipe' | 'delete'
/** Of one character: its chat, or everything. */
export type CharacterErasure = 'chat' | 'character'

interface Rows {
  name: string
  primaryKey: string[]
  /** An SQL condition, in which `?1` is the id of the account or character. */
  where: string
}

/** The user's other devices may still hold the messages of a cleared private chat, and must not bring them back. */
const rememberMessages = `
  insert or ignore into removed_message select character_id, at from chat_message
  where character_id in (select character_id from agent) and `

/** What a character sent by itself stands in the chat, too. The rows stay, since they count what it has sent. */
const blankSentMessages = {
  clear: `update planned_message set content = '' where status = 'sent'
    and character_id in (select id from character where account_id = ?)`,
  chat: "update planned_message set content = '' where status = 'sent' and character_id = ?",
}

/** The rows that each kind of erasure removes, children before their parents. */
function erasedRows(store: Store): Record<AccountErasure | CharacterErasure, Rows[]> {
  const owned = store.use(schema).accountTables().toReversed()
  const ofAccount = owned.map((table) => ({ ...table, where: table.ofAccount }))
  const ofCharacter = owned.flatMap((table) =>
    table.foreignKeys
      .filter(({ parent, onDelete }) => parent === 'character' && onDelete === 'CASCADE')
      .map(({ columns }) => ({ ...table, where: `${quoted(columns)} = ?1` })),
  )
  const among = (all: Rows[], names: string[], condition = 'true') =>
    all
      .filter(({ name }) => names.includes(name))
      .map((rows) => ({ ...rows, where: `${rows.where} and ${condition}` }))

  const content = [...store.use(archivedTables).map(({ name }) => name), 'seeded_row']
  // The voice slots that were paid for are counted by their lines
  const ledger = among(ofAccount, ['credit_entry'], "category != 'voice_slot'")
  // Voices were paid for, and belong to no character
  const keptByReset = [...settingTables, 'file', 'voice']
  return {
    clear: [...among(ofAccount, chatTables), ...among(ofAccount, ['file'], isChatFile)],
    reset: [
      // Other files that belong to no character, such as the user's avatar, count as settings
      ...among(
        ofAccount,
        ['file'],
        `(character_id is not null or purpose in ('moment', 'story-cover') or ${isChatFile})`,
      ),
      // Else nothing could take the user's stories off the public shelves
      ...among(ofAccount, ['story_upload']),
      ...ofAccount.filter(({ name }) => content.includes(name) && !keptByReset.includes(name)),
      ...ledger,
    ],
    wipe: [...among(ofAccount, [...content, 'failure', 'model_call']), ...ledger],
    delete: ofAccount,
    chat: [...among(ofCharacter, chatTables), ...among(ofCharacter, ['file'], isChatFile)],
    character: ofCharacter,
  }
}

/** Removes data in two steps, so that no transaction holds up other requests: `thinOut`, and then `finish`. */
export function erasure(store: Store) {
  const { db } = store
  store.use(files) // Deletes from the disk after each commit
  const erased = erasedRows(store)
  const talkedTo = db.prepare(`
    select count(*) as count from character where account_id = ?
      and (${chatTables.map((name) => `exists (select 1 from ${name} where character_id = character.id)`).join(' or ')})`)
  const open = db.prepare('insert or replace into open_erasure values (?, ?)')
  const close = db.prepare('delete from open_erasure where account_id = ?')
  const unfinished = db.prepare('select account_id as account, kind from open_erasure')

  function noteEnded(kind: AccountErasure | CharacterErasure, id: number) {
    if (kind === 'character') store.use(endedCharacters).noteOne(id)
    if (kind === 'reset' || kind === 'wipe') store.use(endedCharacters).noteAll(id)
    if (kind === 'reset') store.use(withdrawals).noteAll(id)
  }

  function removalOf(kind: AccountErasure | CharacterErasure, table: string, where: string) {
    const isCleared = table === 'chat_message' && (kind === 'clear' || kind === 'chat')
    const remembered = isCleared ? [db.prepare(rememberMessages + where)] : []
    return [...remembered, db.prepare(`delete from "${table}" where ${where}`)]
  }

  return {
    /** The number of characters that have a conversation. */
    talkedTo: (account: number) => Number(talkedTo.get(account)?.count),
    /** Deletes batch by batch until no table has more than one batch left. Little data is thus left whole to `finish`. */
    async thinOut(kind: AccountErasure | CharacterErasure, id: number) {
      noteEnded(kind, id)
      for (const rows of erased[kind]) {
        const key = quoted(keyColumnsOf(rows))
        const batch = `select ${key} from "${rows.name}" where ${rows.where} limit ${BATCH_ROWS}`
        const nextBatch = db.prepare(`${batch} offset ${BATCH_ROWS}`)
        const steps = removalOf(kind, rows.name, `(${key}) in (${batch})`)
        while (nextBatch.get(id)) {
          store.transaction(() => {
            for (const step of steps) step.run(id)
          })
          await nextTurn()
        }
      }
    },
    /** Removes what is left, in one transaction. */
    finish: (kind: AccountErasure | CharacterErasure, id: number) =>
      store.transaction(() => {
        noteEnded(kind, id)
        if (kind === 'delete') return store.use(accounts).remove(id)
        if (kind === 'character') return store.use(characters).remove(id)
        for (const { name, where } of erased[kind])
          for (const step of removalOf(kind, name, where)) step.run(id)
        if (kind === 'clear' || kind === 'chat') db.prepare(blankSentMessages[kind]).run(id)
        if (kind === 'reset' || kind === 'wipe') store.use(credits).closeGaps(id)
      }),
    /** Between `open` and `close` an erasure is on record, so that it outlives a kill. */
    open: (account: number, kind: AccountErasure) => void open.run(account, kind),
    close: (account: number) => void close.run(account),
    unfinished: () => unfinished.all() as unknown as { account: number; kind: AccountErasure }[],
  }
}
