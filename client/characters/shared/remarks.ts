import { type MaybeRefOrGetter, onScopeDispose, ref, toValue, watchEffect } from 'vue'
import { recordOf, textOf } from '../../../contract/fields.ts'
import { deviceStorage } from '../../kit/storage.ts'

const KEY = 'zq_remarks'
const CHANGED = 'zq:remarks-changed'

const readRemarks = () => recordOf(deviceStorage.json(KEY))

/** The user's private name for a skill character; empty when there is none. */
export const remarkOf = (slug: string) => textOf(readRemarks()[slug])

/** An empty remark removes the entry. False when the device has no room for it. */
export function setRemark(slug: string, remark: string) {
  const { [slug]: _old, ...others } = readRemarks()
  const isStored = deviceStorage.setJson(KEY, remark ? { ...others, [slug]: remark } : others)
  if (isStored) window.dispatchEvent(new Event(CHANGED))
  return isStored
}

/** The remark, kept current while the screen lives. */
export function useRemark(slug: MaybeRefOrGetter<string>) {
  const remark = ref('')
  const read = () => {
    remark.value = remarkOf(toValue(slug))
  }
  watchEffect(read)
  window.addEventListener(CHANGED, read)
  onScopeDispose(() => window.removeEventListener(CHANGED, read))
  return remark
}
