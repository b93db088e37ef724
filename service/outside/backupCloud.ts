import { mkdir, open, readdir, readFile, rename, rm, stat, writeFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { sha256Hex } from '../digest.ts'
import type { Service } from '../service.ts'
import { accounts } from '../store/accounts/accounts.ts'
import { originOf } from '../store/archive/parts.ts'

/** The ending of a file that is still being written. */
export const DRAFT = '.draft'

function unlessMissing(failure: NodeJS.ErrnoException): undefined {
  if (failure.code !== 'ENOENT') throw failure
}

/**
 * Takes the place of the cloud storage for one account's backups: a folder under `BACKUP_DIR`. It is named after the
 * phone number or e-mail address, by which the same person is known on another device.
 */
export function backupCloud({ store, settings }: Service, account: number) {
  const { phone, email } = store.use(accounts).byId(account) ?? {}
  const owner = phone ?? email?.toLowerCase() ?? originOf(store, account)
  const folder = join(settings.backupFolder, sha256Hex(owner).slice(0, 32))

  return {
    names: async () => (await readdir(folder).catch(unlessMissing)) ?? [],
    read: (name: string) => readFile(join(folder, name)).catch(unlessMissing),
    sizeOf: async (name: string) => (await stat(join(folder, name)).catch(unlessMissing))?.size,
    /** Whole or not at all, also over a power cut. */
    async write(name: string, content: string | Uint8Array | AsyncIterable<Uint8Array>) {
      const path = join(folder, name)
      const draft = path + DRAFT
      await mkdir(dirname(path), { recursive: true, mode: 0o700 })
      const file = await open(draft, 'w', 0o600)
      try {
        await writeFile(file, content)
        await file.sync()
        await file.close()
        await rename(draft, path)
      } catch (failure) {
        await file.close()
        await rm(draft, { force: true })
        throw failure
      }
    },
    remove: (name: string) => rm(join(folder, name), { force: true }),
    removeAll: () => rm(folder, { recursive: true, force: true }),
  }
}

export type BackupCloud = ReturnType<typeof backupCloud>
