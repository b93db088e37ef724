import { existsSync, mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { sha256Hex } from '../digest.ts'
import { seededGames } from '../seeds/games/games.ts'
import type { Service } from '../service.ts'

/** Gives the storage stand-in its first games. A catalogue that is there already may be the operator's, and stays. */
export function stockGameShelf({ store }: Service) {
  const folder = join(store.files, 'storage', 'games')
  const catalogue = join(folder, 'catalogue.json')
  if (existsSync(catalogue)) return
  mkdirSync(folder, { recursive: true })
  const games = seededGames.map(({ page, ...entry }) => {
    writeFileSync(join(folder, `${entry.id}.html`), page)
    return {
      ...entry,
      bytes: Buffer.byteLength(page),
      sha256: sha256Hex(page),
    }
  })
  writeFileSync(catalogue, JSON.stringify({ games }, null, 2))
}
