import { vi } from 'vitest'

/** The device can still be read, and takes nothing more, until the test unstubs its globals. */
export function fillStorage() {
  const stored = localStorage
  const setItem = () => {
    throw new DOMException('full', 'QuotaExceededError')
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
