import { type MomentComment, type MomentPost, USER } from '../../../contract/characters/moments.ts'
import { DAY_MS, localDateTime, parseLocalTime } from '../../kit/time.ts'
import { isHiddenAgent } from '../../shell/stores/agentStore.ts'
import { dayLabel } from './times.ts'

/** Stands in for the author in an action on one of the user's own posts. */
export const OWN_POST = '__user__'

export interface MomentCommentTarget {
  post: MomentPost
  agentId: string
  parentId: string | null
  replyTo: string
}

export const bareId = (who: string) => who.replace(/^agent:/, '')

export const withOwnLike = (post: MomentPost): MomentPost =>
  post.liked_by_me && !post.likes.includes(USER) ? { ...post, likes: [...post.likes, USER] } : post

export const withLike = (post: MomentPost, isLiked: boolean) =>
  withOwnLike({ ...post, liked_by_me: isLiked, likes: post.likes.filter((who) => isLiked || who !== USER) })

/** The hidden character and the others don't appear under each other's posts. */
function keptApart(post: MomentPost): MomentPost {
  if (post.author === USER) return post
  const belongs = (who: string) => (isHiddenAgent(post.author) ? who === USER : !isHiddenAgent(bareId(who)))
  const kept = (comments: MomentComment[]) => comments.filter(({ author }) => belongs(author))
  return {
    ...post,
    likes: post.likes.filter(belongs),
    comments: kept(post.comments).map((comment) => ({ ...comment, replies: kept(comment.replies) })),
  }
}

export const normalised = (post: MomentPost) => withOwnLike(keptApart(post))

/** Shows the user's comment until the next reload brings the stored one. */
export function withLocalComment(
  post: MomentPost,
  content: string,
  parentId: string | null,
  now = Date.now(),
) {
  const added: MomentComment = {
    id: `tmp_${now}`,
    author: USER,
    name: '我',
    content,
    ts: localDateTime(now),
    replies: [],
  }
  const isParent = ({ id }: MomentComment) => id === parentId
  const thread = post.comments.find(isParent) ?? post.comments.find(({ replies }) => replies.some(isParent))
  const comments = thread
    ? post.comments.map((one) => (one === thread ? { ...one, replies: [...one.replies, added] } : one))
    : [...post.comments, added]
  return { ...post, comments }
}

/** How often the user has written just this under the post. */
export const timesSaid = ({ comments }: MomentPost, text: string) =>
  comments
    .flatMap((comment) => [comment, ...comment.replies])
    .filter(({ author, content }) => author === USER && content === text).length

export function withoutKnown(posts: MomentPost[], known: MomentPost[]) {
  const ids = new Set(known.map(({ id }) => id))
  return posts.filter(({ id }) => !ids.has(id))
}

/**
 * The loaded posts that follow a fresh first page. None when the two don't overlap, since posts in between would be
 * missing.
 */
export function postsAfter(fresh: MomentPost[], loaded: MomentPost[]) {
  const last = fresh.at(-1)
  if (!last || !loaded.some(({ id }) => id === last.id)) return []
  // Filtered by time, not position: an unpinned post returns to its day
  return withoutKnown(loaded, fresh)
    .filter(({ ts, pinned }) => last.pinned || (!pinned && ts <= last.ts))
    .sort((one, other) => Number(other.pinned) - Number(one.pinned) || other.ts.localeCompare(one.ts))
}

/** `days` 0 is no limit; a post without a usable time is kept. */
export const withinDays = (posts: MomentPost[], days: number, now = Date.now()) =>
  posts.filter(({ ts }) => days === 0 || !(parseLocalTime(ts) < now - days * DAY_MS))

export function dayGroups(posts: MomentPost[], now = Date.now()) {
  const groups = new Map<string, MomentPost[]>()
  for (const post of posts) {
    const label = dayLabel(post.ts, now)
    groups.set(label, [...(groups.get(label) ?? []), post])
  }
  return Array.from(groups, ([label, posts]) => ({ label, posts }))
}
