import { vi } from 'vitest'

/**
 * The device can still be read, and takes nothing more, until the test unstubs its globals. With some `room` left it takes
 * texts of up to so many characters.
 */
export function fillStorage(room = -1) {
  const stored = localStorage
  function setItem(key: string, text: string) {
    if (text.length > room) throw new DOMException('full', 'QuotaExceededError')
    stored.setItem(key, text)
  }
  vi.stubGlobal(
    'localStorage',
    new Proxy(stored, {
      get: (target, name) => {
        if (name === 'setItem') return setItem
        const value: unknown = Reflect.get(target, name)
        return typeof value === 'function' ? value.bind(target) : value
      },
    }),
  )
}
