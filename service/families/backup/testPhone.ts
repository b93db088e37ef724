// For the backup's tests: data folders that share one cloud folder.
import { mkdtempSync, readdirSync, rmSync, statSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { onTestFinished } from 'vitest'
import { loginCookie } from '../../guards/authentication.ts'
import { openAccount } from '../../seeds/newAccount.ts'
import { logins } from '../../store/accounts/logins.ts'
import { branches } from '../../store/archive/standing/branches.ts'
import { characters } from '../../store/characters/characters.ts'
import { messages } from '../../store/chats/messages.ts'
import { credits } from '../../store/money/credits.ts'
import { schema } from '../../store/schema.ts'
import type { Store } from '../../store/store.ts'
import { testService } from '../../testService.ts'

/**
 * The password that save sends every time and that restore sends unless a test passes another
 * secret, for instance to try a wrong one.
 */
export const password = 'lantern7'

export function cloudFolder() {
  const folder = mkdtempSync(join(tmpdir(), 'cloud-'))
  // Vitest ties this to the running test, so the folder has to be made inside a test, and so does
  // a phone that is given no folder of its own.
  onTestFinished(() => rmSync(folder, { recursive: true }))
  return folder
}

/** Every row of the account, by table. The branch of its balances is left out: each start begins another. */
export const rowsIn = (store: Store, account: number) =>
  Object.fromEntries(
    store
      .use(schema)
      .accountTables()
      .filter(({ name }) => name !== 'balance_branch')
      .map(({ name, ofAccount }) => [
        name,
        store.db
          .prepare(`select * from "${name}" where ${ofAccount}`)
          .all(account)
          .map((row) => JSON.stringify(row))
          .sort(),
      ]),
  )

/**
 * The recursive listing gives paths relative to the folder and includes subfolders, so each name
 * is joined to the folder and then everything but plain files is dropped.
 */
export const filesIn = (folder: string) =>
  readdirSync(folder, { recursive: true })
    .map((name) => join(folder, String(name)))
    .filter((path) => statSync(path).isFile())

/** A data folder with a freshly opened account. `neighbours` come first, so that ids differ from phone to phone. */
export function phone(cloud = cloudFolder(), neighbours = 0) {
  const made = testService({ BACKUP_DIR: cloud })
  const { service } = made
  for (let count = 0; count < neighbours; count++) openAccount(service, {}, { history: true })
  // The phone number is the same on each phone while the id depends on the neighbours, so a
  // restore that relied on equal ids would show.
  const { id } = openAccount(service, { phone: '13800000001' }, { history: true })
  return phoneOf(made, id)
}

/** What a start on a copy of the phone's data folder finds. */
export function copyOf({ store, settings, account }: Phone) {
  const made = testService({ BACKUP_DIR: settings.backupFolder }, store)
  // Comes before phoneOf, so that nothing done through the copy's helpers can touch a balance on
  // the branch of the phone it was copied from.
  made.store.use(branches).beginAll()
  return phoneOf(made, account)
}

/**
 * Adds a login straight to the store and ties the helpers to its cookie and account. Those built
 * on call, exported and importing go through the routes; the others read or write the store
 * directly.
 */
function phoneOf(made: ReturnType<typeof testService>, account: number) {
  const { store, service, now } = made
  const { cookie } = store.use(logins).add(account, true, now(), Number.MAX_SAFE_INTEGER)
  const headers = { cookie: `${loginCookie}=${cookie}` }
  const call = made.browser({ headers })
  const character = (key: string) => store.use(characters).findCharacter(account, key)
  // Looked up by key on each call and not remembered, so the helpers still find a character whose
  // row a restore has replaced. An unknown key gives 0.
  const idOf = (key: string) => character(key)?.id ?? 0
  return {
    ...made,
    account,
    call,
    character,
    idOf,
    all: (sql: string) =>
      store.db
        .prepare(sql)
        .all()
        .map((row) => ({ ...row })),
    // Only stores the user's message, without asking for a reply. The last argument shifts its
    // time against the service's clock, so messages written in a row can be told apart by time.
    say: (key: string, text: string, later = 0) =>
      store.use(messages).add(idOf(key), 'user', text, {}, service.now() + later),
    said: (key: string) =>
      store
        .use(messages)
        .latest(idOf(key), 500)
        .map(({ content }) => content),
    remember: (key: string, memory: string) => store.use(characters).change(idOf(key), { memory }),
    balance: () => store.use(credits).balance(account),
    save: (localstorage = {}) => call('/api/backup/cloud-save', { password, localstorage }),
    restore: (secret = password) => call('/api/backup/cloud-restore', { password: secret }),
    // Uses ask with the headers passed by hand, because the export is wanted as raw text.
    exported: async () => (await made.ask('/api/user/export/file', { headers })).text(),
    async importing(text: string) {
      // The document travels as an uploaded file. No content type is set by hand, since the form's
      // boundary has to be filled in with it.
      const body = new FormData()
      body.append('file', new File([text], 'backup.json'))
      return (await made.ask('/api/user/import', { method: 'POST', headers, body })).json() as Promise<{
        error?: string
      }>
    },
  }
}

export type Phone = ReturnType<typeof phoneOf>
