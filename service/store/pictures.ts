import { mkdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs'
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
    write(name: string, bytes: Uint8Array) {
      const path = pathOf(name)
      writeFileSync(`${path}.new`, bytes)
      renameSync(`${path}.new`, path)
    },
    remove: (name: string) => rmSync(pathOf(name), { force: true }),
  }
}
