// Some screens store their default as soon as they open. A restore must not mistake that for the user's own choice.
import { deviceStorage } from './storage.ts'

const copyKey = (key: string) => `${key}_default`

/** True while nothing is stored under the key, or only what `markAsDefault` found there. */
export function holdsDefault(key: string) {
  const text = deviceStorage.text(key)
  return text === undefined || text === deviceStorage.text(copyKey(key))
}

export const markAsDefault = (key: string) =>
  deviceStorage.setText(copyKey(key), deviceStorage.text(key) ?? '')
