import { existsSync, mkdirSync, readdirSync, readFileSync, renameSync, rmdirSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { pictureKind } from '../../guards/pictures.ts'
import type { Store } from '../store.ts'

/**
 * Earlier versions kept the pictures of all accounts in one folder, and a user's own avatar without a row. Each picture is
 * listed first and moved second, so a start that is cut short is finished by the next one.
 */
export function moveLegacyPictures(store: Store, pathOf: (account: number, id: string) => string) {
  const folder = join(store.files, 'pictures')
  if (!existsSync(folder)) return
  const listUserAvatar = store.db.prepare(`
    insert or ignore into file (account_id, id, purpose, type, size, created_at)
    select id, ?1, 'user-avatar', '', 0, created_at from account where 'user-' || id = ?1`)
  const describe = store.db.prepare('update file set type = ?, size = ? where id = ? returning account_id')

  for (const id of readdirSync(folder)) {
    const bytes = readFileSync(join(folder, id))
    listUserAvatar.run(id)
    const type = pictureKind(bytes)?.type ?? 'application/octet-stream'
    const [row] = describe.all(type, bytes.length, id) as { account_id: number }[]
    if (!row) continue
    const path = pathOf(row.account_id, id)
    store.afterwards(() => {
      mkdirSync(dirname(path), { recursive: true })
      renameSync(join(folder, id), path)
    })
  }
  store.afterwards(() => {
    if (readdirSync(folder).length === 0) rmdirSync(folder)
  })
}
