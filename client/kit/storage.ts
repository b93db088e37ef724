/** A login value or a cached answer with the moment it was written. */
export interface StampedValue<T = unknown> {
  data: T
  ts: number
}

/** The keys that may be written. The table of stored records declares them, since the kit knows no screen. */
// biome-ignore lint/suspicious/noEmptyInterface: members are declared beside the table
export interface StoredKeys {}
type KeysOf<Place extends string> = StoredKeys extends Record<Place, infer Key extends string> ? Key : string
export type DeviceKey = KeysOf<'device'>
export type TabKey = KeysOf<'tab'>

/** Web storage that never throws: it can be full, closed to the page, or hold what an older version wrote. */
export class GuardedStorage<Key extends string = string> {
  readonly #open: () => Storage
  /** Asked before each change. */
  mayChange = () => true
  /** Told of each key whose new value wasn't stored. */
  whenRefused = (_key: string) => {}

  /** Looked up at each use, since merely accessing a blocked storage throws. */
  constructor(open: () => Storage) {
    this.#open = open
  }

  text(key: string): string | undefined {
    try {
      return this.#open().getItem(key) ?? undefined
    } catch {
      return undefined
    }
  }

  /** False when nothing was stored. */
  setText(key: Key, value: string): boolean {
    if (!this.mayChange()) return false
    try {
      this.#open().setItem(key, value)
      return true
    } catch {
      this.whenRefused(key)
      return false
    }
  }

  /** The parsed value, undefined when absent or unreadable. The caller must check its shape. */
  json(key: string): unknown {
    const stored = this.text(key)
    if (stored === undefined) return undefined
    try {
      return JSON.parse(stored)
    } catch {
      return undefined
    }
  }

  setJson(key: Key, value: unknown): boolean {
    return this.setText(key, JSON.stringify(value))
  }

  /** A stamped record with `data`, at most `maxAge` milliseconds old. */
  stamped(key: string, maxAge = Infinity): StampedValue | undefined {
    const record = this.json(key) as Partial<StampedValue> | null | undefined
    if (typeof record !== 'object' || record === null || record.data === undefined) return undefined
    const ts = typeof record.ts === 'number' ? record.ts : 0
    return Date.now() - ts <= maxAge ? { data: record.data, ts } : undefined
  }

  setStamped(key: Key, data: unknown, ts = Date.now()): boolean {
    return this.setJson(key, { data, ts })
  }

  remove(key: string) {
    if (!this.mayChange()) return
    try {
      this.#open().removeItem(key)
    } catch {
      // If storage is unavailable there is nothing to remove
    }
  }

  keys(): string[] {
    try {
      return Object.keys(this.#open())
    } catch {
      return []
    }
  }
}

/** Kept on the device over restarts. */
export const deviceStorage = new GuardedStorage<DeviceKey>(() => localStorage)
/** Kept for this tab only; screens hand things over through it. */
export const tabStorage = new GuardedStorage<TabKey>(() => sessionStorage)
