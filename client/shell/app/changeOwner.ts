// Another account takes over the device. The former one's records are set aside whole, and the newcomer's brought back.
import { type IDBPDatabase, openDB } from 'idb'
import { GuardedStorage, tabStorage } from '../../kit/storage.ts'
import { databases } from '../storedKeys/databases.ts'
import { storedRecordOf } from '../storedKeys/storedRecords.ts'
import { ARRIVING, NEW_LOGIN, OWNER, ownerMark } from './recordOwner.ts'

type Row = [key: IDBValidKey, value: unknown]

interface SetAside {
  texts: [key: string, text: string][]
  /** By database. */
  rows: Record<string, Row[]>
}

/** What a new login has just stored. The rest of the login's records are the former account's. */
const newLogin = ['zq_token', 'zq_server_token', 'zq_username', 'zq_server_username', 'zq_current_uid']

/** Apart from `deviceStorage`, which is closed meanwhile. */
const storage = new GuardedStorage(() => localStorage)
const accountDatabases = databases.filter(({ owner }) => owner === 'account')

function store(key: string, text: string) {
  if (!storage.setText(key, text)) throw new Error('存储空间不足')
}

async function withStore<T>(name: string, work: (database: IDBPDatabase, store: string) => Promise<T>) {
  const store = databases.find((listed) => listed.name === name)?.store ?? ''
  const database = await openDB(name, 1, { upgrade: (fresh) => void fresh.createObjectStore(store) })
  try {
    return await work(database, store)
  } finally {
    database.close()
  }
}

const withAccounts = <T>(work: (database: IDBPDatabase, store: string) => Promise<T>) =>
  withStore('rerev_set_aside', work)

const readRows = (name: string) =>
  withStore(name, async (database, store) => {
    const reading = database.transaction(store)
    const [keys, values] = await Promise.all([reading.store.getAllKeys(), reading.store.getAll()])
    return keys.map((key, place): Row => [key, values[place]])
  })

const replaceRows = (name: string, rows: Row[]) =>
  withStore(name, async (database, store) => {
    const writing = database.transaction(store, 'readwrite')
    await Promise.all([
      writing.store.clear(),
      ...rows.map(([key, value]) => writing.store.put(value, key)),
      writing.done,
    ])
  })

async function setAside(id: string) {
  const kept: SetAside = { texts: [], rows: {} }
  for (const key of storage.keys()) {
    const text = storage.text(key)
    if (storedRecordOf(key)?.owner === 'account' && text !== undefined) kept.texts.push([key, text])
  }
  for (const { name } of accountDatabases) kept.rows[name] = await readRows(name)
  await withAccounts(async (database, store) => {
    const writing = database.transaction(store, 'readwrite', { durability: 'strict' })
    await Promise.all([writing.store.put(kept, id), writing.done])
  })
}

/** Can be repeated after an interruption: what was set aside goes only once all of it is back. */
async function bringBack(id: string) {
  store(OWNER, ownerMark(ARRIVING + id))
  for (const key of storage.keys()) {
    const owner = storedRecordOf(key)?.owner
    if (owner === 'account' || (owner === 'login' && !newLogin.includes(key))) storage.remove(key)
  }
  const kept = await withAccounts<SetAside | undefined>((database, store) => database.get(store, id))
  for (const [key, text] of kept?.texts ?? []) store(key, text)
  for (const { name } of accountDatabases) await replaceRows(name, kept?.rows[name] ?? [])
  store(OWNER, ownerMark(id))
  await withAccounts((database, store) => database.delete(store, id))
}

/** Rejects when the device can't hold them all; then each account's records are still there. */
export async function changeOwner(next: string) {
  const owner = storage.text(OWNER)?.trim()
  // Of an account that was still arriving, all is set aside already
  if (owner && !owner.startsWith(ARRIVING)) await setAside(owner)
  await bringBack(next)
  // What one screen left for another
  for (const key of tabStorage.keys()) if (key !== NEW_LOGIN) tabStorage.remove(key)
}

/** Deletes everything but what is set aside for other accounts. */
export async function eraseOwner() {
  const owner = storage.text(OWNER)?.trim()
  storage.setText(OWNER, ownerMark('')) // On a full device the records go without it, too
  for (const key of storage.keys()) if (key !== OWNER) storage.remove(key)
  for (const { name } of accountDatabases) await replaceRows(name, [])
  const others = await withAccounts(async (database, store) => {
    if (owner) await database.delete(store, owner)
    return database.count(store)
  })
  if (others === 0) storage.remove(OWNER)
}
