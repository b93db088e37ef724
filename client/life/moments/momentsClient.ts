/*
 * Describes the requests of the moments as a table of functions. An entry gives `checked` a reader
 * for the reply and a builder for the request, so callers get typed values or a rejection. Most
 * readers go through `confirmed`, which turns a reply without success into a `Refusal`; `visited`,
 * `cover` and `affinity` do without it. Publishing and commenting take their `Effect` from the
 * caller, who can thus keep one key over several tries.
 */
import {
  type MomentVisibility,
  momentPostOf,
  momentsAgentOf,
  momentVisitorOf,
} from '../../../contract/characters/moments.ts'
import { listOf, numberOf, optionalNumber, recordOf, textOf } from '../../../contract/fields.ts'
import { Refusal } from '../../shell/requests/replies.ts'
import { at, checked, formOf, queryOf, slow } from '../../shell/requests/requestTable.ts'
import type { Effect } from '../../shell/requests/writeKeys.ts'

/**
 * The field names are those sent to the service, and `postForm` sends whatever is in the object. A
 * new field has to be a string or a list of strings to fit there.
 */
interface PostDraft {
  content: string
  visibility: MomentVisibility
  blocked_ids: string[]
  mention_ids: string[]
  userName: string
}

/**
 * `commentOwnPost` sends this as it stands, `comment` adds the character's id.
 */
interface CommentDraft {
  post_id: string
  content: string
  parent_id: string | null
}

/** In this family, any reply without `success` is a failure. */
function confirmed(reply: unknown) {
  const fields = recordOf(reply)
  // Only the boolean `true` counts, not 1 or 'true'. The error keeps the reply, so its words can
  // be shown, and its class lets callers tell a refusal from a lost answer.
  if (fields.success !== true) throw new Refusal(reply)
  return fields
}

function feedPageOf(reply: unknown) {
  // Without a `has_more` of exactly `true`, paging ends.
  const { feed, has_more, hidden_count } = confirmed(reply)
  return {
    posts: listOf(feed, momentPostOf),
    hasMore: has_more === true,
    withheld: numberOf(hidden_count, 0),
  }
}

/**
 * Used only when there are pictures; otherwise the draft goes out as an object with its lists
 * intact. Here ['a', 'b'] becomes 'a,b' and an empty list becomes ''.
 */
function postForm(draft: PostDraft, pictures: Blob[]) {
  const form = new FormData()
  for (const [name, value] of Object.entries(draft))
    form.append(name, Array.isArray(value) ? value.join(',') : value)
  // `append` keeps the pictures side by side under one name and in their order, where `set` would
  // leave just the last.
  for (const picture of pictures) form.append('images', picture)
  return form
}

/**
 * Shared by reading and uploading, so both yield the cover's address in the same form.
 */
const userCoverOf = (reply: unknown) => textOf(confirmed(reply).cover)
const path = '/api/moments'

/**
 * `like`, `pin` and `pause` send the wanted state and return the one the service reports, which
 * can differ: a request to resume may be answered with `paused: true`. Callers should show the
 * returned value. `affinity` takes `value` when `affinity` is missing, and gives 0 for neither or
 * for a negative number, so -5 becomes 0.
 */
export const momentsClient = {
  agents: checked(
    (reply) => listOf(confirmed(reply).agents, (agent) => momentsAgentOf(agent)),
    () => ['GET', `${path}/agents`],
  ),
  status: checked(confirmed, (agent_id: string) => ['GET', `${path}/status${queryOf({ agent_id })}`]),
  feed: checked(feedPageOf, (agent_id: string, offset: number, limit: number) => [
    'GET',
    `${path}/feed${queryOf({ agent_id, offset, limit })}`,
  ]),
  post: checked(
    (reply) => momentPostOf(confirmed(reply).post),
    (post_id: string) => ['GET', `${path}/post${queryOf({ post_id })}`],
  ),
  publish: checked(
    confirmed,
    (publishing: Effect, draft: PostDraft, pictures: Blob[]) => [
      publishing,
      'POST',
      `${path}/user-post`,
      pictures.length > 0 ? postForm(draft, pictures) : draft,
    ],
    slow,
  ),
  /** Answers whether the post is liked now. */
  like: checked(
    (reply) => confirmed(reply).state === 'liked',
    (agent_id: string, post_id: string, liked: boolean) => [
      'sets',
      'POST',
      `${path}/like`,
      { agent_id, post_id, liked },
    ],
  ),
  comment: checked(confirmed, (commenting: Effect, agent_id: string, comment: CommentDraft) => [
    commenting,
    'POST',
    `${path}/comment`,
    { agent_id, ...comment },
  ]),
  commentOwnPost: checked(confirmed, (commenting: Effect, comment: CommentDraft) => [
    commenting,
    'POST',
    `${path}/comment-user`,
    comment,
  ]),
  remove: checked(confirmed, (post_id: string) => ['makes', 'POST', `${path}/remove`, { post_id }]),
  pin: checked(
    (reply) => confirmed(reply).pinned === true,
    (post_id: string, pinned: boolean) => ['sets', 'POST', `${path}/pin`, { post_id, pinned }],
  ),
  enable: checked(confirmed, (agent_id: string) => ['sets', 'POST', `${path}/enable`, { agent_id }]),
  /** Answers whether the moments are paused now. */
  pause: checked(
    (reply) => confirmed(reply).paused === true,
    (agent_id: string, paused: boolean) => ['sets', 'POST', `${path}/toggle-pause`, { agent_id, paused }],
  ),
  disable: checked(confirmed, (agent_id: string) => ['sets', 'POST', `${path}/disable`, { agent_id }]),
  visitors: checked(
    (reply) => listOf(confirmed(reply).visitors, momentVisitorOf),
    (agent_id: string) => ['GET', `${path}/visitors${queryOf({ agent_id })}`],
  ),
  visited: checked(recordOf, (agent_id: string) => ['sets', 'POST', `${path}/visited`, { agent_id }]),
  cover: checked(
    (reply) => textOf(recordOf(reply).cover) || textOf(recordOf(reply).url),
    (slug: string) => ['GET', `${path}/cover${queryOf({ slug })}`],
  ),
  userCover: checked(userCoverOf, () => ['GET', `${path}/cover-user`]),
  uploadUserCover: checked(
    userCoverOf,
    (file: File) => ['makes', 'POST', `${path}/cover-upload-user`, formOf('image', file)],
    slow,
  ),
  removeUserCover: checked(confirmed, () => ['sets', 'POST', `${path}/cover-user-remove`, {}]),
  affinity: checked(
    (reply) => Math.max(0, optionalNumber(recordOf(reply).affinity ?? recordOf(reply).value) ?? 0),
    (slug: string) => ['GET', at`/api/chat/${slug}/relationship`],
  ),
}

/** For requests that fail silently: what was shown stays. */
export const passOver = () => undefined

/**
 * Nobody waits for this request, so its failure has to be caught here, or it would surface as an
 * unhandled rejection.
 */
export const recordVisit = (id: string) => void momentsClient.visited(id).catch(passOver)
