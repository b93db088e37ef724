import { recordOf, textOf } from '../../../contract/fields.ts'
import { deviceStorage } from '../../kit/storage.ts'

declare global {
  interface Window {
    /** Set by the group chat, which then reads the backgrounds again. */
    __zqBgChanged?: () => void
  }
}

const KEY = 'rerev_zq_bg'

interface GroupBackgrounds {
  /** For every group without its own. */
  global: string
  per: Record<string, string>
}

export function readGroupBackgrounds(): GroupBackgrounds {
  const { global, per } = recordOf(deviceStorage.json(KEY))
  const own = Object.entries(recordOf(per)).map(([id, value]) => [id, textOf(value)])
  return { global: textOf(global), per: Object.fromEntries(own) }
}

/** An empty value removes the group's entry. False when the device refused the write: the old value then stays. */
export function setGroupBackground(id: string, value: string): boolean {
  const stored = recordOf(deviceStorage.json(KEY))
  const { [id]: _old, ...others } = recordOf(stored.per)
  if (!deviceStorage.setJson(KEY, { ...stored, per: value ? { ...others, [id]: value } : others }))
    return false
  window.__zqBgChanged?.()
  return true
}
