import {
  closeSync,
  mkdirSync,
  openSync,
  readFileSync,
  readSync,
  renameSync,
  rmSync,
  writeFileSync,
} from 'node:fs'
import { join } from 'node:path'
import { pictureKind } from '../guards/pictures.ts'
import type { Store } from './store.ts'

/** Pictures under names that the service gives, one file for each. */
export function pictures(store: Store) {
  const folder = join(store.files, 'pictures')
  mkdirSync(folder, { recursive: true })
  const pathOf = (name: string) => join(folder, name.replace(/[^\w-]/g, '_'))

  return {
    read(name: string) {
      try {
        const bytes = readFileSync(pathOf(name))
        return { bytes, type: pictureKind(bytes)?.type ?? 'application/octet-stream' }
      } catch {
        return undefined
      }
    },
    /** What kind of picture it is, without reading all of it; undefined when it is gone. */
    kind(name: string) {
      const start = new Uint8Array(16)
      try {
        const file = openSync(pathOf(name), 'r')
        try {
          readSync(file, start)
        } finally {
          closeSync(file)
        }
      } catch {
        return undefined
      }
      return pictureKind(start)
    },
    write(name: string, bytes: Uint8Array) {
      const path = pathOf(name)
      try {
        writeFileSync(`${path}.new`, bytes)
        renameSync(`${path}.new`, path)
      } catch (failure) {
        // On a full disk the half of it that fitted would stay
        rmSync(`${path}.new`, { force: true })
        throw failure
      }
    },
    remove: (name: string) => rmSync(pathOf(name), { force: true }),
  }
}
