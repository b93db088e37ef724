import { type DBSchema, type IDBPDatabase, openDB } from 'idb'

interface TtsCacheEntry {
  key: string
  blob: Blob
  /** Epoch milliseconds when stored. */
  t: number
}

interface SpeechDatabase extends DBSchema {
  audio: { key: string; value: TtsCacheEntry }
}

const MOST_IN_MEMORY = 80
const MAX_AGE = 168 * 3_600_000

const memory = new Map<string, Blob>()
const count = { hit: 0, miss: 0 }

declare global {
  interface Window {
    __ttsCacheInfo?: () => { memSize: number; hit: number; miss: number }
  }
}
window.__ttsCacheInfo = () => ({ memSize: memory.size, ...count })

let database: Promise<IDBPDatabase<SpeechDatabase>> | undefined

/** One open for all; after a failed one the next caller tries again. Async, since a closed database throws at once. */
async function openTtsDb() {
  database ??= openDB<SpeechDatabase>('rerev_tts_cache', 1, {
    upgrade: (db) => void db.createObjectStore('audio'),
    terminated: () => {
      database = undefined
    },
  }).catch((failure) => {
    database = undefined
    throw failure
  })
  return database
}

function keepInMemory(key: string, audio: Blob) {
  memory.set(key, audio)
  const [first] = memory.keys()
  if (memory.size > MOST_IN_MEMORY && first !== undefined) memory.delete(first)
}

const isFresh = (entry: Partial<TtsCacheEntry> | undefined) =>
  Boolean(entry?.blob && entry.t) && Date.now() - (entry?.t ?? 0) <= MAX_AGE

interface SpokenBy {
  source?: string
  voice_id?: string
  /** The manner of speaking; mostly none. */
  style?: string
}

/** The same text in the same voice and manner has the same key. Voice previews use "pv:" and the voice id instead. */
export const ttsCacheKey = (text: string, voice?: SpokenBy | null) =>
  [voice?.source, voice?.voice_id, ...(voice?.style ? [voice.style] : []), text].join('|')

/** Speech that was made before, else null. */
export async function ttsCacheGet(key: string): Promise<Blob | null> {
  const held = memory.get(key)
  if (held) {
    count.hit++
    return held
  }
  try {
    const entry = await (await openTtsDb()).get('audio', key)
    if (entry && isFresh(entry)) {
      keepInMemory(key, entry.blob)
      count.hit++
      return entry.blob
    }
  } catch {
    // Speech can always be made anew
  }
  count.miss++
  return null
}

/** True when the audio was also written to the device. */
export async function ttsCachePut(key: string, audio?: Blob | null): Promise<boolean> {
  if (!audio) return false
  keepInMemory(key, audio)
  try {
    const db = await openTtsDb()
    await db.put('audio', { key, blob: audio, t: Date.now() }, key)
    return true
  } catch {
    return false
  }
}

/** Deletes what is too old to be used. False when the database can't be opened. */
export async function purgeTtsCache(): Promise<boolean> {
  const db = await openTtsDb().catch(() => undefined)
  if (!db) return false
  try {
    const records = db.transaction('audio', 'readwrite')
    for await (const cursor of records.store) if (!isFresh(cursor.value)) await cursor.delete()
    await records.done
  } catch {
    // What is left goes at the next start
  }
  return true
}
