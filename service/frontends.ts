import { existsSync, readFileSync, renameSync, writeFileSync } from 'node:fs'
import { mkdir, mkdtemp, readdir, rm, writeFile } from 'node:fs/promises'
import { basename, dirname, join, resolve, sep } from 'node:path'
import { version as builtVersion } from '../package.json'
import type { Service } from './service.ts'

/** A client that hasn't reported this long after its page was served has failed to start. */
const START_MS = 20_000

interface Frontend {
  version: string
  folder: string
}

interface Installed {
  /** The service version that these were installed on top of; a newer service brings its own client. */
  over: string
  current?: Frontend
  previous?: Frontend
  /** Until the current one has started once. */
  trial?: { servedAt?: number }
}

/** The client versions that were installed beside the built one, in the data folder. */
export function frontends({ settings, now }: Pick<Service, 'settings' | 'now'>) {
  const root = resolve(settings.dataFolder, 'frontend')
  const record = join(root, 'installed.json')

  function read(): Installed {
    const installed: Installed | undefined = existsSync(record)
      ? JSON.parse(readFileSync(record, 'utf8'))
      : undefined
    return installed?.over === builtVersion ? installed : { over: builtVersion }
  }

  function write(installed: Installed) {
    writeFileSync(`${record}.new`, JSON.stringify(installed))
    renameSync(`${record}.new`, record)
  }

  async function unpack(files: AsyncIterable<{ name: string; bytes: Uint8Array }>) {
    await mkdir(root, { recursive: true })
    const folder = await mkdtemp(join(root, 'v-'))
    try {
      for await (const { name, bytes } of files) {
        const path = resolve(folder, name)
        if (!path.startsWith(folder + sep)) throw new Error(`An entry leaves the package's folder: ${name}`)
        await mkdir(dirname(path), { recursive: true })
        await writeFile(path, bytes)
      }
      return basename(folder)
    } catch (failure) {
      await rm(folder, { recursive: true, force: true })
      throw failure
    }
  }

  return {
    version: () => read().current?.version ?? builtVersion,

    /** The installed client's folder; undefined while the built one is in use. */
    folder() {
      const { current } = read()
      return current && join(root, current.folder)
    },

    /** The new version is used from the next page load on. The last one that started stays. */
    async install(version: string, files: Parameters<typeof unpack>[0]) {
      const folder = await unpack(files)
      const before = read()
      const previous = before.trial ? before.previous : before.current
      write({ over: builtVersion, current: { version, folder }, previous, trial: {} })
      for (const name of await readdir(root)) {
        if (name.startsWith('v-') && name !== folder && name !== previous?.folder) {
          await rm(join(root, name), { recursive: true, force: true })
        }
      }
    },

    /** Call before serving the host page: rolls back a version that never started. */
    beginStart() {
      const installed = read()
      if (!installed.trial) return
      const { servedAt } = installed.trial
      if (servedAt === undefined) write({ ...installed, trial: { servedAt: now() } })
      else if (now() - servedAt > START_MS) write({ over: builtVersion, current: installed.previous })
    },

    /** Called once the client's scripts are running. */
    confirmStart() {
      const { trial, ...installed } = read()
      if (trial?.servedAt !== undefined) write(installed)
    },
  }
}
