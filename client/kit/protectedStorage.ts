// Secrets of this device. Each record is encrypted under a key that the browser keeps and lets no script read.
import { type IDBPDatabase, openDB } from 'idb'

interface Sealed {
  key: CryptoKey
  iv: Uint8Array<ArrayBuffer>
  bytes: ArrayBuffer
}

const STORE = 'secrets'

/** Where the browser has no database or no cryptography, as on a plain HTTP address, secrets last as long as the page. */
const inMemory = new Map<string, string>()

async function withDatabase<T>(work: (database: IDBPDatabase) => Promise<T>) {
  const database = await openDB('rerev_protected', 1, { upgrade: (fresh) => fresh.createObjectStore(STORE) })
  try {
    return await work(database)
  } finally {
    database.close()
  }
}

export const protectedStorage = {
  /** Undefined when the record is missing or unreadable. */
  async json(name: string): Promise<unknown> {
    try {
      const held = inMemory.get(name)
      if (held) return JSON.parse(held)
      const { key, iv, bytes }: Sealed = await withDatabase((database) => database.get(STORE, name))
      return JSON.parse(
        new TextDecoder().decode(await crypto.subtle.decrypt({ name: 'AES-GCM', iv }, key, bytes)),
      )
    } catch {
      return undefined
    }
  },

  async setJson(name: string, value: unknown) {
    const text = JSON.stringify(value)
    try {
      const key = await crypto.subtle.generateKey({ name: 'AES-GCM', length: 256 }, false, [
        'encrypt',
        'decrypt',
      ])
      const iv = crypto.getRandomValues(new Uint8Array(12))
      const bytes = await crypto.subtle.encrypt({ name: 'AES-GCM', iv }, key, new TextEncoder().encode(text))
      await withDatabase((database) => database.put(STORE, { key, iv, bytes } satisfies Sealed, name))
      inMemory.delete(name)
    } catch {
      inMemory.set(name, text)
    }
  },
}
