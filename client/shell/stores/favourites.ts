import { textOf } from '../../../contract/fields.ts'
import { firstCharacter } from '../../kit/firstCharacter.ts'
import { deviceStorage } from '../../kit/storage.ts'

export interface FavoriteEntry {
  /** `rerev` for a skill character, `agent` for the user's own. */
  type: 'rerev' | 'agent'
  /** Slug or agent id. */
  id: string
  name: string
  /** As the character has it; "__img__" means the uploaded picture of a skill character. */
  avatar: string
  avatarImage: string
  /** Shown when there is no picture. */
  emoji: string
  addedAt: number
}

const KEY = 'rerev_favorites_v1'

function entryOf(stored: unknown): FavoriteEntry | undefined {
  const { type, id, name, avatar, avatarImage, emoji, addedAt } = (stored ?? {}) as Record<string, unknown>
  if (type !== 'rerev' && type !== 'agent') return undefined
  if (typeof id !== 'string' && typeof id !== 'number') return undefined
  return {
    type,
    id: String(id),
    name: textOf(name),
    avatar: textOf(avatar),
    avatarImage: textOf(avatarImage),
    emoji: textOf(emoji),
    addedAt: Number(addedAt) || 0,
  }
}

function read(): FavoriteEntry[] {
  const stored = deviceStorage.json(KEY)
  return Array.isArray(stored) ? stored.map(entryOf).filter((entry) => entry !== undefined) : []
}

function write(entries: FavoriteEntry[]) {
  if (!deviceStorage.setJson(KEY, entries)) throw new Error('收藏保存失败，存储空间不足')
  return true
}

/** The entry with display defaults filled in. */
function shown(entry: FavoriteEntry): FavoriteEntry {
  if (entry.type === 'agent') return entry
  const upload = entry.avatar === '__img__' ? `/api/skills/${encodeURIComponent(entry.id)}/avatar` : ''
  return {
    ...entry,
    avatarImage: entry.avatarImage || upload,
    emoji: entry.emoji || firstCharacter(entry.name) || '?',
  }
}

const isPair = (type: string, id: string | number) => (entry: FavoriteEntry) =>
  entry.type === type && entry.id === String(id)

type Character = [
  type: FavoriteEntry['type'],
  id: string | number,
  name?: string,
  avatar?: string,
  avatarImage?: string,
  emoji?: string,
]

const has = (type: string, id: string | number) => read().some(isPair(type, id))

/** False when the character is there already. */
function add(...[type, id, name = '', avatar = '', avatarImage = '', emoji = '']: Character) {
  if (has(type, id)) return false
  return write([...read(), { type, id: String(id), name, avatar, avatarImage, emoji, addedAt: Date.now() }])
}

function remove(type: string, id: string | number) {
  const isGone = isPair(type, id)
  return write(read().filter((entry) => !isGone(entry)))
}

/** The characters that the user starred for the home screen, in the user's order. */
export const favoritesStore = {
  list: () => read().map(shown),
  has,
  add,
  remove,
  /** Takes the whole list in its new order. */
  reorder: (entries: FavoriteEntry[]) => write(entries),
  toggle(...character: Character): { added: boolean } {
    const [type, id] = character
    if (!has(type, id)) return { added: add(...character) }
    remove(type, id)
    return { added: false }
  },
}
