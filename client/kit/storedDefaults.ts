// Some screens store their default as soon as they open. A restore must not mistake that for the user's own choice.
import { type DeviceKey, deviceStorage } from './storage.ts'

type NameOf<Key> = Key extends `${infer Name}_default` ? Name : never

const copyKey = <Key extends string>(key: Key) => `${key}_default` as const

/** True while nothing is stored under the key, or only what `markAsDefault` found there. */
export function holdsDefault(key: string) {
  const text = deviceStorage.text(key)
  return text === undefined || text === deviceStorage.text(copyKey(key))
}

export const markAsDefault = (key: NameOf<DeviceKey>) =>
  deviceStorage.setText(copyKey(key), deviceStorage.text(key) ?? '')
