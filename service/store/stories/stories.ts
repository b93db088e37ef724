/*
 * Stores stories in three tables: the book as JSON, its transcript as numbered turns, and
 * checkpoints that hold a snapshot for a position in that transcript. Turns are appended at the
 * end and a checkpoint marks the end as it is then, so the order of the two calls decides what the
 * checkpoint covers. Going back means cutting both from a position on. Keepsakes of finished
 * chapters are kept apart, by account, book title and chapter.
 */
import type { Memento, StoryTurn } from '../../../contract/play/story.ts'
import type { Store } from '../store.ts'
import type { Snapshot, StoryBook } from './storyBook.ts'

/**
 * `position` is the length of the transcript when the checkpoint was made, and so the position of
 * the turn that came next.
 */
export interface Checkpoint extends Snapshot {
  id: number
  position: number
  opensChapter: boolean
}

/** Older checkpoints are dropped, except those that open a chapter. */
const KEPT_CHECKPOINTS = 60

/** The row's id wins over the JSON's: an import renumbers a story whose id another account already has. */
const bookOf = (row: Record<string, unknown>): StoryBook => ({ ...JSON.parse(String(row.book)), id: row.id })

export function stories({ db }: Store) {
  // Puts a story on top of its account's reading order: with 1, 2 and 3 in use, the next is 4, and
  // an account's first story gets 1. Every statement that contains it must bind the account as
  // `?2`.
  const nextOrder = '(select coalesce(max(read_order), 0) + 1 from story where account_id = ?2)'
  const add = db.prepare(`insert into story values (?1, ?2, ?3, ?4, ${nextOrder})`)
  const save = db.prepare(
    `update story set book = ?3, updated_at = ?4, read_order = ${nextOrder} where id = ?1 and account_id = ?2`,
  )
  const markRead = db.prepare(`update story set read_order = ${nextOrder} where id = ?1 and account_id = ?2`)
  const find = db.prepare('select id, book from story where id = ? and account_id = ?')
  const list = db.prepare(
    'select id, book, updated_at from story where account_id = ? order by read_order desc',
  )

  // Counts from the highest position, not from the number of rows: turns 0 to 4 give 5, and an
  // empty transcript gives 0.
  const length = db.prepare(
    'select coalesce(max(position) + 1, 0) as length from story_turn where story_id = ?',
  )
  const addTurn = db.prepare(
    'insert into story_turn (story_id, position, role, name, text, inner_voice) values (?, ?, ?, ?, ?, ?)',
  )
  // The end is exclusive: from 2 to 5 gives the turns 2, 3 and 4.
  const turns = db.prepare(
    'select role, name, text, inner_voice as "inner" from story_turn where story_id = ? and position >= ? and position < ? order by position',
  )
  const cutTurns = db.prepare('delete from story_turn where story_id = ? and position >= ?')
  // A name that isn't in the map stays. Each row is looked up once by its old name, so two cast
  // members can swap names in one call; renaming one after the other would merge them.
  const renameSpeakers = db.prepare(
    `update story_turn set name = coalesce((select value from json_each(?2) where key = name), name)
     where story_id = ?1 and role = 'char'`,
  )

  const addCheckpoint = db.prepare(
    'insert into story_checkpoint (story_id, position, opens_chapter, snapshot) values (?, ?, ?, ?)',
  )
  // The newest 60 are counted with the chapter openers among them: if 5 of those open a chapter,
  // 55 others remain. Openers further back stay too.
  const thinCheckpoints = db.prepare(
    `delete from story_checkpoint where story_id = ?1 and not opens_chapter and id not in
     (select id from story_checkpoint where story_id = ?1 order by position desc limit ${KEPT_CHECKPOINTS})`,
  )
  const checkpoints = db.prepare('select * from story_checkpoint where story_id = ? order by position')
  const cutCheckpoints = db.prepare('delete from story_checkpoint where story_id = ? and position >= ?')

  const lengthOf = (id: string) => Number(length.get(id)?.length)

  return {
    add: (account: number, book: StoryBook, now: number) =>
      void add.run(book.id, account, JSON.stringify(book), now),
    save: (account: number, book: StoryBook, now: number) =>
      void save.run(book.id, account, JSON.stringify(book), now),
    markRead: (account: number, id: string) => void markRead.run(id, account),
    find(account: number, id: string) {
      const row = find.get(id, account)
      return row && bookOf(row)
    },
    /** The one read last comes first. */
    list: (account: number) =>
      list.all(account).map((row) => ({ book: bookOf(row), updatedAt: Number(row.updated_at) })),

    lengthOf,
    turns: (id: string, from = 0, to = Number.MAX_SAFE_INTEGER) =>
      turns.all(id, from, to) as unknown as StoryTurn[],
    // The length is read once and counted on from there: two entries after five turns get the
    // positions 5 and 6. It begins no transaction, so several entries are all or nothing only
    // within one of the caller's.
    append(id: string, entries: StoryTurn[]) {
      let position = lengthOf(id)
      for (const { role, name, text, inner } of entries) addTurn.run(id, position++, role, name, text, inner)
    },
    /** Drops the transcript from this position on, and the checkpoints within that part. */
    cut(id: string, position: number) {
      // The position itself goes too: a cut at 4 keeps the turns 0 to 3 and also removes a
      // checkpoint made at 4. Whoever goes back to a checkpoint needs its snapshot read before
      // this.
      cutTurns.run(id, position)
      cutCheckpoints.run(id, position)
    },
    renameSpeakers: (id: string, newNames: Map<string, string>) =>
      void renameSpeakers.run(id, JSON.stringify(Object.fromEntries(newNames))),

    /** Marks the present end of the transcript. */
    addCheckpoint(id: string, snapshot: Snapshot) {
      // A chapter in which no turn has been played yet makes this an opener, which thinning
      // spares. The flag becomes 0 or 1, as it is compared when read back.
      addCheckpoint.run(id, lengthOf(id), Number(snapshot.play.tally.turns === 0), JSON.stringify(snapshot))
      thinCheckpoints.run(id)
    },
    /** Oldest first. */
    checkpoints: (id: string): Checkpoint[] =>
      checkpoints.all(id).map((row) => ({
        ...(JSON.parse(String(row.snapshot)) as Snapshot),
        id: Number(row.id),
        position: Number(row.position),
        opensChapter: row.opens_chapter === 1,
      })),
  }
}

/**
 * Keepsakes from finished chapters: at most one for each book title and chapter. A removed one leaves its place, without
 * a name, so that opening the finished book doesn't bring it back.
 */
export function mementos({ db }: Store) {
  const into =
    'into story_memento (account_id, book_title, chapter, name, excerpt, era, place) values (?, ?, ?, ?, ?, ?, ?)'
  // Replacing overwrites whatever holds the place, even a removed keepsake. Ignoring leaves the
  // place as it is, so a removed one stays removed.
  const add = db.prepare(`insert or replace ${into}`)
  const addFirst = db.prepare(`insert or ignore ${into}`)
  // The row must stay for `addFirst` to run into it; the list passes over it because it has no
  // name.
  const remove = db.prepare(
    "update story_memento set name = '', excerpt = '', era = '', place = '' where account_id = ? and book_title = ? and chapter = ?",
  )
  const list = db.prepare(
    "select name, book_title as story, chapter as ch, excerpt, era, place from story_memento where account_id = ? and name <> '' order by id desc",
  )
  return {
    add: (account: number, { story, ch, name, excerpt, era, place }: Memento, isOnlyFirst = false) =>
      void (isOnlyFirst ? addFirst : add).run(account, story, ch, name, excerpt, era, place),
    remove: (account: number, story: string, ch: number) => void remove.run(account, story, ch),
    /** Newest first. */
    list: (account: number) => list.all(account) as unknown as Memento[],
  }
}
