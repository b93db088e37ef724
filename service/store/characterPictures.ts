import { randomUUID } from 'node:crypto'
import type { PortraitAnalysis } from '../../contract/skill.ts'
import { pictures } from './pictures.ts'
import type { Store } from './store.ts'

export type PictureUse = 'avatar' | 'portrait' | 'uploaded' | 'generated'

interface Row {
  id: string
  seen: string | null
}

/** Pictures of an account's characters, skills and agents alike. A character has one avatar and one portrait at most. */
export function characterPictures(store: Store) {
  const { db } = store
  const files = store.use(pictures)
  const add = db.prepare(
    'insert into picture (id, account_id, character_id, kind, created_at) values (?, ?, ?, ?, ?)',
  )
  const ofKind = db.prepare(
    'select id, seen from picture where account_id = ? and character_id = ? and kind = ? order by created_at desc',
  )
  const ofCharacter = db.prepare('select id, seen from picture where account_id = ? and character_id = ?')
  const find = db.prepare('select id, seen from picture where account_id = ? and id = ? and kind = ?')
  const remove = db.prepare('delete from picture where id = ?')
  const see = db.prepare('update picture set seen = ? where id = ?')

  const list = (account: number, character: string, use: PictureUse) =>
    ofKind.all(account, character, use) as unknown as Row[]
  const drop = ({ id }: Row) => {
    remove.run(id)
    store.afterwards(() => files.remove(id))
  }

  return {
    /** Their names, each the id with the ending of its kind; the latest first. */
    names: (account: number, character: string, use: PictureUse) =>
      list(account, character, use).flatMap(({ id }) => {
        const kind = files.kind(id)
        return kind ? [`${id}.${kind.ending}`] : []
      }),
    /** The latest of its kind. */
    read(account: number, character: string, use: PictureUse) {
      const row = list(account, character, use)[0]
      const file = row && files.read(row.id)
      return (
        file && {
          ...file,
          id: row.id,
          seen: row.seen ? (JSON.parse(row.seen) as PortraitAnalysis) : undefined,
        }
      )
    },
    /** One picture by its own name; undefined when it is another account's. */
    find(account: number, id: string, use: PictureUse) {
      return find.get(account, id, use) ? files.read(id) : undefined
    },
    /** Keeps a picture under a name of its own; a new avatar or portrait replaces the old one. */
    add(account: number, character: string, use: PictureUse, bytes: Uint8Array, now: number): string {
      const former = use === 'avatar' || use === 'portrait' ? list(account, character, use) : []
      const id = randomUUID()
      store.transaction(() => {
        add.run(id, account, character, use, now)
        former.forEach(drop)
        files.write(id, bytes)
      })
      return id
    },
    note: (id: string, seen: PortraitAnalysis | undefined) =>
      void see.run(seen ? JSON.stringify(seen) : null, id),
    remove(account: number, character: string, use: PictureUse, id?: string) {
      list(account, character, use)
        .filter((row) => id === undefined || row.id === id)
        .forEach(drop)
    },
    /** With the character go all its pictures. */
    removeAll: (account: number, character: string) =>
      (ofCharacter.all(account, character) as unknown as Row[]).forEach(drop),
  }
}
