import type { Store } from '../store.ts'

/** A `character_id` of null means the user. */
export interface PostRow {
  id: number
  account_id: number
  character_id: number | null
  content: string
  topic: string
  /** A JSON list of addresses. */
  pictures: string
  is_private: number
  is_pinned: number
  is_liked_by_user: number
  created_at: number
}

export interface CommentRow {
  id: number
  character_id: number | null
  parent_id: number | null
  content: string
  created_at: number
}

/** A post with its likes and comments. */
export interface FullPost extends PostRow {
  likers: number[]
  /** Oldest first. */
  comments: CommentRow[]
  isPicturePending: boolean
}

interface NewPost {
  character: number | null
  content: string
  topic?: string
  pictures?: string[]
  isPrivate?: boolean
}

/** For each character whose older posts are withheld, the time from which they are shown. */
export type CutOffs = Map<number, number>

type AudienceRole = 'blocked' | 'mentioned'

export function momentPosts({ db }: Store) {
  const order = 'order by is_pinned desc, created_at desc, id desc'
  // A page comes as one JSON text: building a row object for each post, like and comment costs several times as much.
  // SQLite doesn't promise that the JSON of a subquery stays JSON: without json() it may arrive as a string.
  const asJson = `json_object(
    'id', id, 'account_id', account_id, 'character_id', character_id, 'content', content, 'topic', topic,
    'pictures', pictures, 'is_private', is_private, 'is_pinned', is_pinned, 'is_liked_by_user', is_liked_by_user,
    'created_at', created_at,
    'likers', json((select json_group_array(character_id) from moment_like where post_id = post.id)),
    'comments', json((
      select json_group_array(json_object(
        'id', id, 'character_id', character_id, 'parent_id', parent_id, 'content', content, 'created_at', created_at
      )) from moment_comment where post_id = post.id)),
    'isPicturePending', json(iif(
      exists (select 1 from moment_task where post_id = post.id and kind = 'picture'), 'true', 'false')))`
  const pageOf = (ids: string) =>
    db.prepare(`select json_group_array(${asJson}) as posts from moment_post post where id in (${ids})`)
  // The condition runs for every post that an offset skips. Plain comparisons cost half as much there as a lookup in a
  // list, so there is one statement for each number of cut-offs.
  const feeds = new Map<number, ReturnType<typeof pageOf>>()
  function inFeed(cutOffs: number) {
    const shownFrom = cutOffs > 0 ? `case character_id ${'when ? then ? '.repeat(cutOffs)} else 0 end` : 0
    const statement =
      feeds.get(cutOffs) ??
      pageOf(
        `select id from moment_post where account_id = ? and created_at >= ${shownFrom} ${order} limit ? offset ?`,
      )
    feeds.set(cutOffs, statement)
    return statement
  }
  const authors = db.prepare(`
    select id from character where account_id = ? and exists (select 1 from moment_post where character_id = character.id)`)
  const byAuthor = pageOf(`
    select id from moment_post indexed by moment_post_by_author
    where character_id is ? and account_id = ? and created_at >= ? ${order} limit ? offset ?`)
  const one = pageOf('select id from moment_post where account_id = ? and id = ?')
  const countBefore = db.prepare(
    'select count(*) as count from moment_post where character_id = ? and account_id = ? and created_at < ?',
  )
  const latestOf = db.prepare(`
    select * from moment_post where character_id = ? and account_id = ? ${order} limit ?`)
  const seenBy = db.prepare(`
    select * from moment_post post indexed by moment_post_by_author
    where character_id is null and account_id = ? and is_pinned in (0, 1) and created_at >= ? and not is_private
      and not exists (select 1 from moment_audience where post_id = post.id and character_id = ? and role = 'blocked')
    order by created_at desc, id desc limit ?`)
  const add = db.prepare(`
    insert into moment_post (account_id, character_id, content, topic, pictures, is_private, created_at)
    values (?, ?, ?, ?, ?, ?, ?)`)
  const setter = (column: keyof PostRow) => db.prepare(`update moment_post set ${column} = ? where id = ?`)
  const [pin, likeAsUser] = [setter('is_pinned'), setter('is_liked_by_user')]
  const [setPictures, setTopic] = [setter('pictures'), setter('topic')]
  const remove = db.prepare('delete from moment_post where id = ?')
  const like = db.prepare('insert or ignore into moment_like (post_id, character_id) values (?, ?)')
  const comment = db.prepare(
    `insert into moment_comment (account_id, post_id, character_id, parent_id, content, created_at)
    values ((select account_id from moment_post where id = ?1), ?1, ?2, ?3, ?4, ?5)`,
  )
  const address = db.prepare(
    'insert or ignore into moment_audience (post_id, character_id, role) values (?, ?, ?)',
  )
  const roleOf = db.prepare('select role from moment_audience where post_id = ? and character_id = ?')

  /** Sorted here: an ordered aggregate opens a temporary table for each post. */
  function parsed(row: Record<string, unknown> | undefined) {
    const posts: FullPost[] = JSON.parse(String(row?.posts))
    for (const { comments } of posts) comments.sort((a, b) => a.id - b.id)
    return posts.sort((a, b) => b.is_pinned - a.is_pinned || b.created_at - a.created_at || b.id - a.id)
  }

  return {
    /** Pinned posts first, then the newest. */
    feed(account: number, cutOffs: CutOffs, limit: number, offset: number) {
      const posting = new Set(authors.all(account).map(({ id }) => id))
      const limited = [...cutOffs].filter(([character]) => posting.has(character))
      return parsed(inFeed(limited.length).get(account, ...limited.flat(), limit, offset))
    },
    byAuthor: (account: number, character: number | null, from: number, limit: number, offset: number) =>
      parsed(byAuthor.get(character, account, from, limit, offset)),
    find: (account: number, id: number): FullPost | undefined => parsed(one.get(account, id))[0],
    countBefore: (account: number, character: number, before: number) =>
      Number(countBefore.get(character, account, before)?.count),
    latestOf: (account: number, character: number, limit: number) =>
      latestOf.all(character, account, limit) as unknown as PostRow[],
    /** The user's newest posts that this character may see. */
    ofUserSeenBy: (account: number, character: number, from: number, limit: number) =>
      seenBy.all(account, from, character, limit) as unknown as PostRow[],
    add: (
      account: number,
      { character, content, topic = '', pictures = [], isPrivate }: NewPost,
      at: number,
    ) =>
      Number(
        add.run(account, character, content, topic, JSON.stringify(pictures), isPrivate ? 1 : 0, at)
          .lastInsertRowid,
      ),
    remove: (id: number) => void remove.run(id),
    pin: (id: number, isPinned: boolean) => void pin.run(Number(isPinned), id),
    likeAsUser: (id: number, isLiked: boolean) => void likeAsUser.run(Number(isLiked), id),
    setPictures: (id: number, pictures: string[]) => void setPictures.run(JSON.stringify(pictures), id),
    setTopic: (id: number, topic: string) => void setTopic.run(topic, id),
    like: (id: number, character: number) => void like.run(id, character),
    comment: (id: number, character: number | null, parent: number | null, content: string, at: number) =>
      Number(comment.run(id, character, parent, content, at).lastInsertRowid),
    /** A character keeps the role that it was given first. */
    address: (id: number, character: number, role: AudienceRole) => void address.run(id, character, role),
    roleOf: (id: number, character: number) => roleOf.get(id, character)?.role as AudienceRole | undefined,
  }
}
