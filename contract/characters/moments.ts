/*
 * Reads the posts, comments, characters and visitors of a social feed from untyped values, and
 * derives from affinity how far back a character's posts may be seen. `momentPostOf` builds a
 * whole post: `commentOf` reads its comments, `replyOf` the replies under them, and `faceOf` the
 * names and pictures of authors and likers. `momentsAgentOf` differs from the other readers in
 * giving a partial record, meant to be merged into an older one.
 */
import { fieldsOf, idOf, listOf, oneOf, optionalNumber, recordOf, textOf, textsOf } from '../fields.ts'

/** Stands for the user as an author, a liker and a feed filter. */
export const USER = 'user'

/**
 * The readers below don't apply these limits; a longer post or comment passes through them uncut.
 */
export const momentLimits = { postText: 200, commentText: 500, pictures: 9 }

export const visibilities = ['public', 'only_user'] as const
export type MomentVisibility = (typeof visibilities)[number]

export interface MomentFace {
  name?: string
  avatar?: string
  emoji?: string
}

export interface MomentComment extends MomentFace {
  id: string
  /** "user", or a character as "agent:<id>" or as its bare id. */
  author: string
  content: string
  /** Local time, as "2000-01-01 00:00:00". */
  ts: string
  who_info?: MomentFace
  reply_to_name?: string
  /** One level deep: a reply has none. */
  replies: MomentComment[]
}

export interface MomentPost {
  id: string
  /** "user" or a character's bare id. */
  author: string
  author_name?: string
  author_info?: MomentFace
  author_avatar?: string
  author_emoji?: string
  content: string
  ts: string
  images: string[]
  image_pending: boolean
  visibility: MomentVisibility
  only_you: boolean
  pinned: boolean
  /** Named like the authors of comments. */
  likes: string[]
  likes_info?: MomentFace[]
  liked_by_me: boolean
  comments: MomentComment[]
}

/**
 * This list and `agentFlags` serve twice, as the source of the optional fields of `MomentsAgent`
 * and as the loops in `momentsAgentOf`, so a name added here is both typed and read.
 */
const agentTexts = [
  'slug',
  'name',
  'display_name',
  'avatar',
  'avatarImage',
  'emoji',
  'pause_reason',
  'cover',
  'persona',
  'identity',
  'address',
] as const
const agentFlags = ['enabled', 'paused', 'is_agent', 'is_wx', 'life_enabled'] as const

export interface MomentsAgent
  extends Partial<Record<(typeof agentTexts)[number], string>>,
    Partial<Record<(typeof agentFlags)[number], boolean>> {
  agent_id: string
  days_with_user?: number
}

export interface MomentVisitor {
  who: string
  name: string
  avatar: string
  ts: string
}

/** How many days back the user may see a character's posts; 0 is no limit. */
export function momentsVisibleDays(affinity: unknown): 0 | 3 | 7 | 30 {
  // An affinity that can't be read counts as 0 and gives 3 days. The lower bounds are inclusive:
  // 19 gives 3, 20 gives 7, 50 gives 30 and 100 gives 0. As 0 means no limit, test for it before
  // comparing days.
  const value = optionalNumber(affinity) ?? 0
  if (value >= 100) return 0
  if (value >= 50) return 30
  return value >= 20 ? 7 : 3
}

/**
 * Gives an object even for a missing value, so `who_info` and `author_info` are present in what
 * the readers return; test their fields, not their presence.
 */
function faceOf(value: unknown): MomentFace {
  const { name, avatar, emoji } = recordOf(value)
  return { name: textOf(name), avatar: textOf(avatar), emoji: textOf(emoji) }
}

/**
 * `replies` is set empty whatever the value holds, which ends the nesting at one level.
 */
function replyOf(value: unknown): MomentComment | undefined {
  const fields = fieldsOf(value)
  return (
    fields && {
      ...faceOf(fields),
      id: idOf(fields.id),
      author: idOf(fields.author),
      content: textOf(fields.content),
      ts: textOf(fields.ts),
      who_info: faceOf(fields.who_info),
      reply_to_name: textOf(fields.reply_to_name),
      replies: [],
    }
  )
}

/**
 * A comment is read as a reply first, then its own replies are taken from the raw value, because
 * those in `comment` are already emptied. They must come after the spread to replace that empty
 * list.
 */
function commentOf(value: unknown): MomentComment | undefined {
  const comment = replyOf(value)
  return comment && { ...comment, replies: listOf(recordOf(value).replies, replyOf) }
}

export function momentPostOf(value: unknown): MomentPost | undefined {
  const fields = recordOf(value)
  const id = idOf(fields.id)
  // A post needs an id, whereas comments and replies are kept without that check.
  if (!id) return
  return {
    id,
    author: idOf(fields.author) || idOf(fields.agent_id),
    author_name: textOf(fields.author_name),
    author_info: faceOf(fields.author_info),
    author_avatar: textOf(fields.author_avatar),
    author_emoji: textOf(fields.author_emoji),
    content: textOf(fields.content),
    ts: textOf(fields.ts),
    images: textsOf(fields.images),
    image_pending: fields.image_pending === true,
    visibility: oneOf(fields.visibility, visibilities) ?? 'public',
    only_you: fields.only_you === true,
    pinned: fields.pinned === true,
    likes: textsOf(fields.likes),
    likes_info: listOf(fields.likes_info, faceOf),
    liked_by_me: fields.liked_by_me === true,
    comments: listOf(fields.comments, commentOf),
  }
}

/** Holds only the fields that were given, so that it can be laid over an older record. */
export function momentsAgentOf(value: unknown, fallbackId = ''): MomentsAgent {
  const fields = recordOf(value)
  // The caller's `fallbackId` goes before the slug: a record with only the slug "x" and the
  // fallback "a1" gets "a1".
  const agent: MomentsAgent = { agent_id: idOf(fields.agent_id) || fallbackId || idOf(fields.slug) }
  // Testing for the key keeps absent fields out of the result. Laying { paused: false } over {
  // name: "A", paused: true } then changes `paused` and leaves the name.
  for (const name of agentTexts) if (name in fields) agent[name] = idOf(fields[name])
  // Any truthy value such as 1 sets a flag here, while the flags of a post need exactly true.
  for (const name of agentFlags) if (name in fields) agent[name] = Boolean(fields[name])
  if ('days_with_user' in fields) agent.days_with_user = optionalNumber(fields.days_with_user)
  return agent
}

export function momentVisitorOf(value: unknown): MomentVisitor {
  const { who, name, avatar, ts } = recordOf(value)
  return { who: idOf(who), name: textOf(name), avatar: textOf(avatar), ts: textOf(ts) }
}
