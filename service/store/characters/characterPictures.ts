import type { PortraitAnalysis } from '../../../contract/characters/skill.ts'
import { pictureEnding, pictureKind } from '../../guards/pictures.ts'
import { files } from '../files.ts'
import type { Store } from '../store.ts'
import { characterRows } from './characterRows.ts'

type PictureUse = 'avatar' | 'portrait' | 'uploaded' | 'generated'

/** Pictures of characters, each named by its key. A character has one avatar and one portrait at most. */
export function characterPictures(store: Store) {
  const rows = store.use(characterRows)
  const stored = store.use(files)

  function list(account: number, key: string, use: PictureUse) {
    const character = rows.idOf(account, key)
    return character === undefined ? [] : stored.list(account, use, character)
  }

  return {
    /** Their names, each the id with the ending of its kind; the latest first. */
    names: (account: number, key: string, use: PictureUse) =>
      list(account, key, use).flatMap(({ id, type }) => {
        const ending = pictureEnding(type)
        return ending ? [`${id}.${ending}`] : []
      }),
    /** The latest of its kind. */
    read(account: number, key: string, use: PictureUse) {
      const [latest] = list(account, key, use)
      const file = latest && stored.read(account, latest.id)
      return (
        file && { ...file, seen: file.details ? (JSON.parse(file.details) as PortraitAnalysis) : undefined }
      )
    },
    /** One picture by its own id; undefined when it is another account's. */
    find: (account: number, id: string, use: PictureUse) =>
      stored.find(account, id)?.purpose === use ? stored.read(account, id) : undefined,
    /** Gives the picture's id; a new avatar or portrait replaces the old one. */
    add: (account: number, key: string, use: PictureUse, bytes: Uint8Array, now: number) =>
      store.transaction(() => {
        const keep = use === 'avatar' || use === 'portrait' ? stored.replace : stored.add
        const type = pictureKind(bytes)?.type ?? 'application/octet-stream'
        return keep(account, { purpose: use, type, bytes, character: rows.ensure(account, key, now) }, now)
      }),
    /** Keeps what an engine saw in the picture. */
    note: (account: number, id: string, seen: PortraitAnalysis | undefined) =>
      stored.setDetails(account, id, seen),
    /** Without an id, all of its kind. */
    remove: (account: number, key: string, use: PictureUse, id?: string) =>
      store.transaction(() => {
        for (const file of list(account, key, use)) {
          if (id === undefined || file.id === id) stored.remove(account, file.id)
        }
      }),
  }
}
