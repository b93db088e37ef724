import { listOf } from '../../../../contract/fields.ts'
import type { GuardedStorage } from '../../../kit/storage.ts'

const LIST_KEY = 'rerev_memory_arts'
const RESERVE_KEY = 'rerev_paint_reserve'
const MOST_PICTURES = 30
const RESERVE_LENGTH = 512 * 1024

/**
 * Puts a picture first in the saved list. The chats keep their histories in the same storage, so a save must leave them
 * room: the reserve is occupied while the list is written. False when the list stays as it was.
 */
export function savePicture(storage: GuardedStorage, picture: string): boolean {
  const pictures = [picture, ...listOf(storage.json(LIST_KEY))].slice(0, MOST_PICTURES)
  const isSaved =
    storage.setText(RESERVE_KEY, '留'.repeat(RESERVE_LENGTH)) && storage.setJson(LIST_KEY, pictures)
  storage.remove(RESERVE_KEY)
  return isSaved
}
