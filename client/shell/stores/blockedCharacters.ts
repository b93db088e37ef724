import { listOf, textOf } from '../../../contract/fields.ts'
import { deviceStorage } from '../../kit/storage.ts'

const KEY_BEGINNING = 'zq_blocked_'
const keyOf = (slug: string) => `${KEY_BEGINNING}${slug}` as const

/** A blocked character sends nothing of its own accord; the user can still write to it. */
export const isBlocked = (slug: string) => deviceStorage.text(keyOf(slug)) === '1'

export function setBlocked(slug: string, blocked: boolean) {
  if (blocked) deviceStorage.setText(keyOf(slug), '1')
  else deviceStorage.remove(keyOf(slug))
}

/** A restore may block and unblock characters in the service; its answer lists those that are blocked now. */
export function takeRestoredBlocks(slugs: unknown) {
  if (!Array.isArray(slugs)) return
  for (const key of deviceStorage.keys()) if (key.startsWith(KEY_BEGINNING)) deviceStorage.remove(key)
  for (const slug of listOf(slugs, (item) => textOf(item))) setBlocked(slug, true)
}
