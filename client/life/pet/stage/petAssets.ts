// Pictures and clips of pets that the client doesn't ship: fetched once for each device.
import { type IDBPDatabase, openDB } from 'idb'
import { shallowRef, watch } from 'vue'
import { mediaStorageBase } from '../../../shell/config.ts'

/** The pets whose pictures ship with the client. */
const BUILT_IN_PETS = ['mo', 'shuang', 'chai', 'lin', 'tai']
const STORE = 'blobs'
const resolved = new Map<string, Promise<string>>()
let database: Promise<IDBPDatabase> | undefined

/** Without the database only the cache is lost, so its failures count as a miss. */
async function withCache<T>(use: (cache: IDBPDatabase) => Promise<T>) {
  try {
    database ??= openDB('rerev_pet_assets', 1, { upgrade: (fresh) => fresh.createObjectStore(STORE) })
    return await use(await database)
  } catch {
    return undefined
  }
}

async function bytesOf(path: string): Promise<Blob> {
  const stored = await withCache<Blob | undefined>((cache) => cache.get(STORE, path))
  if (stored) return stored
  const response = await fetch(`${mediaStorageBase}/${path}`)
  if (!response.ok) throw new Error(`HTTP ${response.status}`)
  const bytes = await response.blob()
  await withCache((cache) => cache.put(STORE, bytes, path))
  return bytes
}

/** An address that a picture or video element can show; the local path when nothing better can be had. */
export function petAssetUrl(address: string): Promise<string> {
  const path = address.replace(/^\/+/, '')
  if (BUILT_IN_PETS.includes(path.split('/')[1] ?? '')) return Promise.resolve(`/${path}`)
  const url =
    resolved.get(path) ??
    bytesOf(path)
      .then((bytes) => URL.createObjectURL(bytes))
      .catch(() => `/${path}`)
  resolved.set(path, url)
  return url
}

/** The resolved address of the latest path. */
export function usePetAsset(path: () => string | undefined) {
  const url = shallowRef<string>()
  watch(
    path,
    async (asked, _before, onCleanup) => {
      let isLatest = true
      onCleanup(() => (isLatest = false))
      const found = asked && (await petAssetUrl(asked))
      if (isLatest) url.value = found
    },
    { immediate: true },
  )
  return url
}
