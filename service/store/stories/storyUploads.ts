/*
 * Keeps the stories that were uploaded to the plaza, each as a row with its details in JSON and
 * its text in a column of its own. The list can thus show every story without loading the texts,
 * and `find` brings the text for a single one.
 */
import { randomUUID } from 'node:crypto'
import type { StoryKind } from '../../../contract/play/story.ts'
import type { StoryDigest } from '../../../contract/play/storyPlaza.ts'
import type { Store } from '../store.ts'

export interface UploadDetails extends StoryDigest {
  kind: StoryKind
  ambient_seed: string
  /** The cover among the author's files. */
  coverFile?: string
  /** A cover that comes with the client. */
  bundledCover?: string
}

/**
 * `author` is null for a story that belongs to no account.
 */
export interface StoryUpload extends UploadDetails {
  id: string
  author: number | null
  createdAt: number
}

/**
 * The columns come after the JSON, so they win should the details contain a member of the same
 * name.
 */
const uploadOf = (row: Record<string, unknown>): StoryUpload => ({
  ...(JSON.parse(String(row.details)) as UploadDetails),
  id: String(row.id),
  author: row.account_id as number | null,
  createdAt: Number(row.created_at),
})

/** The stories on the shelves of the plaza, shared by all accounts. */
export function storyUploads({ db }: Store) {
  const add = db.prepare('insert into story_upload values (?, ?, ?, ?, ?)')
  const find = db.prepare('select * from story_upload where id = ?')
  // Names its columns in order to leave out `content`. `rowid` settles the order of uploads with
  // the same time.
  const list = db.prepare(
    'select id, account_id, details, created_at from story_upload order by created_at desc, rowid desc',
  )
  return {
    add(author: number | null, details: UploadDetails, content: string, now: number): StoryUpload {
      const id = randomUUID()
      add.run(id, author, JSON.stringify(details), content, now)
      return { ...details, id, author, createdAt: now }
    },
    find(id: string) {
      const row = find.get(id)
      return row && { ...uploadOf(row), content: String(row.content) }
    },
    /** Newest first, without their texts. */
    list: () => list.all().map(uploadOf),
  }
}
