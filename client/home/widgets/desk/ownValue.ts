import { inject } from 'vue'
import { deviceStorage } from '../../../kit/storage.ts'
import { blockKey } from '../blockKey.ts'
import { ownValueKey, type SharedKey } from '../ownValueKey.ts'

/** Where this widget keeps its value. On the desk it begins with a copy of the shared one. */
export function useOwnKey<Shared extends SharedKey>(shared: Shared) {
  const block = inject(blockKey, undefined)
  if (!block) return shared
  const own = ownValueKey(shared, block.id)
  const first = deviceStorage.text(shared)
  if (first && deviceStorage.text(own) === undefined) deviceStorage.setText(own, first)
  return own
}
