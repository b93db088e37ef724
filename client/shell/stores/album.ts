import { deviceStorage } from '../../kit/storage.ts'
import { isOwnPicture } from '../ownPictures.ts'

export interface AlbumItem {
  id: string
  imageUrl: string
  sourceType: 'rerev' | 'group' | 'agent' | 'album' | 'camera' | 'unknown'
  /** Name of the chat or character, or empty. */
  sourceName: string
  timestamp: number
}

type NewPicture = { imageUrl: string } & Partial<Pick<AlbumItem, 'sourceType' | 'sourceName'>>

const KEY = 'rerev_album_v1'

function itemOf(stored: unknown): AlbumItem | undefined {
  const { id, imageUrl, sourceType, sourceName, timestamp } = (stored ?? {}) as Partial<AlbumItem>
  if (typeof id !== 'string' || typeof imageUrl !== 'string') return undefined
  return {
    id,
    imageUrl,
    sourceType: sourceType || 'unknown',
    sourceName: sourceName || '',
    timestamp: Number(timestamp) || 0,
  }
}

function read(): AlbumItem[] {
  const stored = deviceStorage.json(KEY)
  return Array.isArray(stored) ? stored.map(itemOf).filter((item) => item !== undefined) : []
}

const write = (items: AlbumItem[]) => deviceStorage.setJson(KEY, items)

const newId = () => Date.now().toString(36) + Math.random().toString(36).slice(2, 7).padEnd(5, '0')

/** Pictures gathered from the chats, on this device only. */
export const albumstore = {
  /** Newest first. */
  list: () => read().toSorted((one, other) => other.timestamp - one.timestamp),
  count: () => read().length,
  /** The number of pictures that are new in the album. A full device takes none, and keeps those it has. */
  add(pictures: NewPicture[]) {
    const items = read()
    const before = items.length
    for (const { imageUrl, sourceType = 'unknown', sourceName = '' } of pictures) {
      if (!imageUrl || !isOwnPicture(imageUrl) || items.some((item) => item.imageUrl === imageUrl)) continue
      items.push({ id: newId(), imageUrl, sourceType, sourceName, timestamp: Date.now() })
    }
    return items.length > before && write(items) ? items.length - before : 0
  },
  /** False when nothing was removed. */
  remove: (ids: string[]) => write(read().filter(({ id }) => !ids.includes(id))),
  clear: () => write([]),
}
