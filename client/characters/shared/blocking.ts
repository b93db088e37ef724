import { deviceStorage } from '../../kit/storage.ts'

const keyOf = (slug: string) => `zq_blocked_${slug}`

/** A blocked character sends nothing of its own accord; the user can still write to it. Kept on this device only. */
export const isBlocked = (slug: string) => deviceStorage.text(keyOf(slug)) === '1'

export function setBlocked(slug: string, blocked: boolean) {
  if (blocked) deviceStorage.setText(keyOf(slug), '1')
  else deviceStorage.remove(keyOf(slug))
}
