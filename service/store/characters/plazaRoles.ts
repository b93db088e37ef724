/*
 * Stores the catalogue in SQLite through statements that are prepared once for the store and run
 * by the returned methods. A role is saved and looked up by its public id, while reviews,
 * downloads, trials and reports address it by the numeric row id that `find` gives. The author's
 * part and the larger `data` are JSON columns, and lists leave `data` unread. What lists filter
 * and sort by (creator name, weight, heat, search text) is derived into columns of its own, so a
 * statement that changes the listing or the download count has to keep these in step.
 */
import {
  type PlazaRole,
  type PlazaRoleData,
  roleFolder,
  VOICED_WEIGHT,
} from '../../../contract/characters/plaza.ts'
import { localTime } from '../localTime.ts'
import type { Store } from '../store.ts'

/** The part of a role that its author decides. */
export type Listing = Pick<
  PlazaRole,
  | 'name'
  | 'intro'
  | 'tags'
  | 'collection'
  | 'creator_name'
  | 'avatar'
  | 'background'
  | 'chat_background'
  | 'price'
  | 'greeting'
  | 'greeting_audio'
  | 'voice'
  | 'attach_voice'
>

export interface Review {
  status: 'approved' | 'pending' | 'rejected'
  reason: string
}

/**
 * The counts are starting values: they matter only when the role is new, since saving over an
 * existing role leaves its counts alone.
 */
export interface NewRole {
  publicId: string
  /**
   * A role without an account is null here and so is never among those that `publishedBy` finds.
   */
  account: number | null
  /** The author's user id as clients see it. */
  author: string
  listing: Listing
  data: PlazaRoleData
  review: Review
  createdAt: number
  downloads?: number
  likes?: number
}

export interface StoredRole extends Required<NewRole> {
  id: number
}

interface RoleQuery {
  order: 'hot' | 'new'
  /**
   * Matched as a plain substring without regard to case, so percent signs and underscores have no
   * special meaning.
   */
  search: string
  author?: string
  creatorName?: string
  /** Also the author's roles that aren't public. */
  withUnlisted?: boolean
  limit: number
  offset: number
}

interface Row {
  id: number
  public_id: string
  account_id: number | null
  author: string
  review_status: Review['status']
  review_reason: string
  download_count: number
  like_count: number
  created_at: number
  /**
   * JSON of a `Listing`; statements also reach into it with SQLite's JSON operators, so its key
   * names are part of the queries.
   */
  listing: string
  data: string
}

const roleOf = (row: Row): StoredRole => ({
  id: row.id,
  publicId: row.public_id,
  account: row.account_id,
  author: row.author,
  listing: JSON.parse(row.listing),
  data: JSON.parse(row.data),
  review: { status: row.review_status, reason: row.review_reason },
  createdAt: row.created_at,
  downloads: row.download_count,
  likes: row.like_count,
})

/**
 * The columns are spread in after the listing's own fields, and clients get the public id as `id`,
 * never the row id.
 */
const listedRoleOf = (row: Omit<Row, 'data'>): PlazaRole => ({
  id: row.public_id,
  ...(JSON.parse(row.listing) as Listing),
  creator_user_id: row.author,
  oss_path: roleFolder(row.public_id),
  download_count: row.download_count,
  like_count: row.like_count,
  created_at: localTime(row.created_at),
  review_status: row.review_status,
  review_reason: row.review_reason,
})

/** The plaza's catalogue, which all accounts share, with its downloads, trials and reports. */
export function plazaRoles({ db }: Store) {
  // On a conflict, heat is worked out from the stored `download_count` and not from ?7, which is 0
  // when the caller gives no count. A role with 40 downloads and weight 1 thus keeps heat 40 when
  // it is saved again, where ?7 would drop it to 0.
  const save = db.prepare(`
    insert into plaza_role (public_id, account_id, author, creator_name, review_status, review_reason, download_count,
      like_count, weight, heat, search_text, created_at, listing, data)
    values (?1, ?2, ?3, ?4, ?5, ?6, ?7, ?8, ?9, ?7 * ?9, ?10, ?11, ?12, ?13)
    on conflict (public_id) do update set creator_name = ?4, review_status = ?5, review_reason = ?6, weight = ?9,
      heat = download_count * ?9, search_text = ?10, listing = ?12, data = ?13`)
  const find = db.prepare('select * from plaza_role where public_id = ?')
  const has = db.prepare('select 1 from plaza_role where public_id = ?')
  const publishedBy = db.prepare('select public_id from plaza_role where account_id = ?')
  const remove = db.prepare('delete from plaza_role where id = ?')
  const setReview = db.prepare('update plaza_role set review_status = ?, review_reason = ? where id = ?')
  // The test for an empty greeting is part of the update, so of two callers that fill the same
  // role only the first changes a row. The greeting isn't in the search text, which therefore
  // needs no update.
  const fillGreeting = db.prepare(
    `update plaza_role set listing = json_set(listing, '$.greeting', ?) where id = ? and listing ->> 'greeting' = ''`,
  )
  // Without greeting audio and attached voice a role has weight 1, as in `save`, so its heat falls
  // back to the bare download count.
  const dropVoice = db.prepare(`
    update plaza_role set weight = 1, heat = download_count,
      listing = json_set(listing, '$.voice', '', '$.attach_voice', null, '$.greeting_audio', '')
    where id = ?`)
  const speakingIn = db.prepare(`
    select id, listing ->> 'greeting_audio' as audio from plaza_role where listing ->> '$.voice.id' = ?`)
  const hasDownloaded = db.prepare('select 1 from plaza_download where account_id = ? and role_id = ?')
  const addDownload = db.prepare('insert into plaza_download values (?, ?)')
  // The right-hand sides see the row as it was before the update, hence the second + 1. From 4
  // downloads at weight 1, both the count and the heat become 5.
  const countDownload = db.prepare(
    'update plaza_role set download_count = download_count + 1, heat = (download_count + 1) * weight where id = ?',
  )
  // The first line inserts a count of 1. Later ones add to it on the same day and start again at 1
  // on another day. When the day is the same and the limit is reached, the where clause leaves the
  // row alone and no change is reported: with a limit of 3, a fourth call on one day changes
  // nothing.
  const takeLine = db.prepare(`
    insert into plaza_trial values (?1, ?2, ?3, 1)
    on conflict do update set lines = iif(day = ?3, lines + 1, 1), day = ?3 where day <> ?3 or lines < ?4`)
  // Bound to the day, so that a line taken before midnight and given back after it doesn't lower
  // the new day's count.
  const returnLine = db.prepare(
    'update plaza_trial set lines = lines - 1 where account_id = ? and role_id = ? and day = ?',
  )
  const report = db.prepare('insert or replace into plaza_report values (?, ?, ?, ?)')
  const reasons = db.prepare('select reason from plaza_report where role_id = ? order by created_at')
  const dropReports = db.prepare('delete from plaza_report where role_id = ?')
  // An approved role comes up too once it is reported, and only once however many reports it has.
  const toReview = db.prepare(
    "select * from plaza_role where review_status = 'pending' or id in (select role_id from plaza_report) order by id",
  )

  // The inner query picks the ids of one page, and the outer one reads the wide columns for those
  // rows alone. The order is given twice because `in` doesn't preserve it, and the id settles ties
  // so that equal heat or time can't shuffle roles between pages. The filter becomes part of the
  // SQL text and must hold exactly one placeholder, which comes before the search.
  function pagesWhere(filter: string) {
    const pageBy = (column: string) =>
      db.prepare(`
        select public_id, author, review_status, review_reason, download_count, like_count, created_at, listing
        from plaza_role where id in (
          select id from plaza_role where ${filter} and instr(search_text, ?) order by ${column} desc, id desc limit ? offset ?
        ) order by ${column} desc, id desc`)
    return { hot: pageBy('heat'), new: pageBy('created_at') }
  }
  // The plus keeps SQLite from walking the whole public list when an author's index is shorter
  const pages = {
    all: pagesWhere('review_status = ?'),
    ofAuthor: pagesWhere("author = ? and +review_status = 'approved'"),
    ofName: pagesWhere("creator_name = ? and +review_status = 'approved'"),
    own: pagesWhere('author = ?'),
  }

  // Gives the statements together with the value for their first placeholder. An author takes
  // precedence over a creator name, and `withUnlisted` has an effect only together with an author.
  function filterOf({ author, creatorName, withUnlisted }: RoleQuery) {
    if (author) return [withUnlisted ? pages.own : pages.ofAuthor, author] as const
    return creatorName ? ([pages.ofName, creatorName] as const) : ([pages.all, 'approved'] as const)
  }

  return {
    /** A role that is there already keeps its author, its counts and its time. */
    save({ publicId, account, author, listing, data, review, createdAt, downloads = 0, likes = 0 }: NewRole) {
      const { name, tags, creator_name, greeting_audio, attach_voice } = listing
      // This is the prepared statement, not the method around it. Name, tags and creator name are
      // joined by line breaks, so that a search can't match across the end of one and the start of
      // the next; they are in lower case because `list` lowers its search text as well.
      save.run(
        publicId,
        account,
        author,
        creator_name,
        review.status,
        review.reason,
        downloads,
        likes,
        greeting_audio || attach_voice ? VOICED_WEIGHT : 1,
        [name, ...tags, creator_name].join('\n').toLowerCase(),
        createdAt,
        JSON.stringify(listing),
        JSON.stringify(data),
      )
    },
    find(publicId: string) {
      const row = find.get(publicId) as Row | undefined
      return row && roleOf(row)
    },
    has: (publicId: string) => has.get(publicId) !== undefined,
    publishedBy: (account: number) => publishedBy.all(account).map(({ public_id }) => String(public_id)),
    list(query: RoleQuery): PlazaRole[] {
      const [page, value] = filterOf(query)
      const rows = page[query.order].all(value, query.search.toLowerCase(), query.limit, query.offset)
      return (rows as unknown as Row[]).map(listedRoleOf)
    },
    remove: (id: number) => void remove.run(id),
    /** False when the role has a greeting already. */
    fillGreeting: (id: number, greeting: string) => fillGreeting.run(greeting, id).changes === 1,

    /** Takes a voice from all roles that speak in it, and gives the files of their greetings. */
    dropVoice(voiceId: string): string[] {
      // Read before the updates, which empty the audio fields that are returned below.
      const roles = speakingIn.all(voiceId)
      for (const { id } of roles) dropVoice.run(id ?? null)
      // Cuts a query string off, so `a.mp3?v=2` gives `a.mp3`, and leaves out roles that had no
      // greeting audio.
      return roles.map(({ audio }) => String(audio ?? '').split('?')[0] ?? '').filter(Boolean)
    },

    hasDownloaded: (account: number, id: number) => hasDownloaded.get(account, id) !== undefined,
    addDownload(account: number, id: number) {
      // When this insert fails, the exception also skips the count.
      addDownload.run(account, id)
      countDownload.run(id)
    },

    /** False when the day's lines are used up. */
    takeTrialLine: (account: number, id: number, day: string, most: number) =>
      takeLine.run(account, id, day, most).changes === 1,
    returnTrialLine: (account: number, id: number, day: string) => void returnLine.run(account, id, day),

    /** An account's further report replaces its earlier one. */
    report: (account: number, id: number, reason: string, now: number) =>
      void report.run(account, id, reason, now),
    /** For the operator: the roles that wait for a review or were reported. */
    toReview: () =>
      (toReview.all() as unknown as Row[]).map((row) => ({
        ...roleOf(row),
        reports: reasons.all(row.id).map(({ reason }) => String(reason)),
      })),
    /** The operator's decision also settles the reports. */
    decide(id: number, { status, reason }: Review) {
      setReview.run(status, reason, id)
      // Otherwise a reported role would stay in `toReview` whatever its new status.
      dropReports.run(id)
    },
  }
}
