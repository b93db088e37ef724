/*
 * Serves the moments feed to the logged-in user: reading posts, faces and visits, writing posts,
 * comments and likes, and switching characters on and off. A request is checked against its
 * schema, then its character or post is looked up within the account, and a `Refusal` ends it if
 * that fails. Most writes run inside `once`, with the body read beforehand because the work given
 * to it is synchronous. Where characters should respond soon, the route also hurries `activity`,
 * which otherwise acts on the scheduler's ticks.
 */
import { createHash } from 'node:crypto'
import { type Context, Hono } from 'hono'
import * as v from 'valibot'
import { type MomentVisitor, momentLimits, USER } from '../../../contract/characters/moments.ts'
import { chatTsToMillis } from '../../../contract/chat/chat.ts'
import { loggedIn } from '../../guards/authentication.ts'
import { checkedBody, checkedQuery, wholeNumber } from '../../guards/checkedBody.ts'
import { pictureKind } from '../../guards/pictures.ts'
import { Refusal } from '../../guards/refusal.ts'
import { TextId } from '../../guards/schemas.ts'
import { paidWork } from '../../money/paidWork.ts'
import type { Service } from '../../service.ts'
import { characterPictures } from '../../store/characters/characterPictures.ts'
import { characters } from '../../store/characters/characters.ts'
import { momentNews } from '../../store/life/momentNews.ts'
import { momentPosts } from '../../store/life/momentPosts.ts'
import { momentSwitches } from '../../store/life/momentSwitches.ts'
import { momentVisits } from '../../store/life/momentVisits.ts'
import { localTime } from '../../store/localTime.ts'
import { sendPicture } from '../image/sendPicture.ts'
import { momentActivity } from './activity.ts'
import { audience } from './audience.ts'
import { momentPlans } from './plans.ts'
import { agentRecord, faceOf, postRecords } from './records.ts'
import { readDraft, userPosts } from './userPosts.ts'

type Env = { Variables: { account: number } }

const OfCharacter = v.object({ agent_id: TextId })
const OfPost = v.object({ post_id: TextId })
/**
 * Without `paused`, the pause is toggled.
 */
const Pause = v.object({ paused: v.optional(v.boolean()) })
/** Without `liked` the other state than the present one. */
const Like = v.object({ post_id: TextId, liked: v.optional(v.boolean()) })
const Pin = v.object({ post_id: TextId, pinned: v.boolean() })
/**
 * Trimming comes first, so a comment of nothing but spaces is refused and the length limit applies
 * to the trimmed text.
 */
const Comment = v.object({
  post_id: TextId,
  content: v.pipe(v.string(), v.trim(), v.nonEmpty(), v.maxLength(momentLimits.commentText)),
  parent_id: v.nullish(TextId),
})
const FeedQuery = v.object({
  agent_id: v.optional(v.string(), ''),
  offset: wholeNumber(0, 0, 1e9),
  limit: wholeNumber(30, 1, 200),
})

export function moments(service: Service) {
  const { store, now } = service
  const records = store.use(characters)
  const posts = store.use(momentPosts)
  const switches = store.use(momentSwitches)
  const { once } = paidWork(service)
  const plans = momentPlans(service)
  // Creating this also registers the feed's recurring jobs with the scheduler.
  const activity = momentActivity(service)
  const written = userPosts(service)
  const { cutOffs, userMaySee } = audience(service)
  const routes = new Hono<Env>()
  routes.use(loggedIn)

  function characterOf(c: Context<Env>, key = '') {
    const character = records.findCharacter(c.get('account'), key)
    if (!character) throw new Refusal(404, '没有这个角色')
    return character
  }
  const namedCharacter = async (c: Context<Env>) =>
    characterOf(c, (await checkedBody(c, OfCharacter)).agent_id)

  // An id that isn't a number becomes 0 for the lookup. A post of another account and one that has
  // slipped out of its character's window get the same 404, so the answer doesn't tell them apart.
  function postOf(c: Context<Env>, id = '') {
    const post = posts.find(c.get('account'), Number(id) || 0)
    if (!post || !userMaySee(post)) throw new Refusal(404, '这条动态不存在或已不可见')
    return post
  }

  // Visibility is checked first, so a hidden post gives 404 and a visible one by a character 400.
  // A null `character_id` marks the user's own posts.
  function ownPostOf(c: Context<Env>, id: string) {
    const post = postOf(c, id)
    if (post.character_id !== null) throw new Refusal(400, '只能操作自己的动态')
    return post
  }

  /** `since` is a local time such as "2000-01-01 00:00:00". */
  routes.get('/unread', (c) => {
    const since = chatTsToMillis(c.req.query('since'))
    return c.json({ has_unread: store.use(momentNews).isSince(c.get('account'), since) })
  })

  routes.get('/agents', (c) =>
    c.json({ success: true, agents: records.list(c.get('account')).map((one) => agentRecord(service, one)) }),
  )
  routes.get('/status', (c) =>
    c.json({ success: true, ...agentRecord(service, characterOf(c, c.req.query('agent_id'))) }),
  )
  routes.get('/cover', (c) =>
    c.json({ success: true, cover: switches.of(characterOf(c, c.req.query('slug')).id).cover }),
  )

  routes.get('/avatar/:key', (c) => {
    const { account, key, avatar } = characterOf(c, c.req.param('key'))
    // An avatar is either a data URL, whose base64 part starts after the first comma, or a picture
    // kept in the store.
    const bytes = avatar.startsWith('data:')
      ? Buffer.from(avatar.slice(avatar.indexOf(',') + 1), 'base64')
      : store.use(characterPictures).read(account, key, 'avatar')?.bytes
    // The type sent comes from the bytes themselves, not from what the data URL declares.
    const kind = bytes && pictureKind(bytes)
    // A hash of the content, so the version changes exactly when the picture does. A missing
    // picture hashes as empty input.
    const version = createHash('sha256')
      .update(bytes ?? '')
      .digest('base64url')
    return sendPicture(c, kind && { bytes, type: kind.type }, version)
  })

  routes.get('/feed', (c) => {
    const { agent_id, offset, limit } = checkedQuery(c, FeedQuery)
    const account = c.get('account')
    const windows = cutOffs(account)
    // Null stands both for the user's own posts and for the mixed feed; `agent_id` tells them
    // apart below.
    const author = agent_id && agent_id !== USER ? characterOf(c, agent_id).id : null
    // 0 means no cut-off, for the user's own posts as well as for a character without a window, in
    // line with `userMaySee`.
    const from = (author && windows.get(author)) || 0
    // Asks for one row more than the page holds. With a limit of 30, a 31st row sets `has_more`
    // and is then sliced off.
    const page = agent_id
      ? posts.byAuthor(account, author, from, limit + 1, offset)
      : posts.feed(account, windows, limit + 1, offset)
    return c.json({
      success: true,
      feed: postRecords(service, page.slice(0, limit)),
      has_more: page.length > limit,
      hidden_count: author && from && offset === 0 ? posts.countBefore(account, author, from) : 0,
    })
  })

  routes.get('/post', (c) =>
    c.json({ success: true, post: postRecords(service, [postOf(c, c.req.query('post_id'))])[0] }),
  )

  routes.post('/user-post', async (c) => {
    const draft = await readDraft(c)
    const account = c.get('account')
    return once(c, () => {
      const post = written.publish(account, draft)
      // `hurry` gets the post together with the work of describing its pictures and holds back
      // that post's tasks until this has ended. Otherwise a character could comment on a picture
      // it knows nothing about.
      store.afterwards(() =>
        activity.hurry({ post, looking: written.describePictures(account, post, draft) }),
      )
      return { success: true, post_id: String(post) }
    })
  })

  routes.post('/like', async (c) => {
    const { post_id, liked } = await checkedBody(c, Like)
    return once(c, () => {
      const { id, character_id, is_liked_by_user } = postOf(c, post_id)
      if (character_id === null) throw new Refusal(400, '不能点赞自己的动态')
      // An explicit `liked` makes a repeated request harmless. The toggle starts from the state
      // read inside `once`, not from what the screen showed.
      const isLiked = liked ?? !is_liked_by_user
      posts.likeAsUser(id, isLiked)
      return { success: true, state: isLiked ? 'liked' : 'unliked' }
    })
  })

  // The stored post says whose it is, so both paths do the same
  routes.on('POST', ['/comment', '/comment-user'], async (c) => {
    const { post_id, content, parent_id } = await checkedBody(c, Comment)
    return once(c, () => {
      // A null `parent_id` arrives as 0 and one left out as NaN, so neither names a comment.
      written.comment(postOf(c, post_id), content, Number(parent_id))
      store.afterwards(() => activity.hurry())
      return { success: true }
    })
  })

  routes.post('/remove', async (c) => {
    const { post_id } = await checkedBody(c, OfPost)
    return once(c, () => {
      written.remove(ownPostOf(c, post_id))
      return { success: true }
    })
  })

  routes.post('/pin', async (c) => {
    const { post_id, pinned } = await checkedBody(c, Pin)
    // Sets a given state instead of toggling, so sending it twice ends the same way, even without
    // `once`.
    posts.pin(ownPostOf(c, post_id).id, pinned)
    return c.json({ success: true, pinned })
  })

  routes.post('/enable', async (c) => {
    const character = await namedCharacter(c)
    store.transaction(() => plans.enable(character))
    // Starts what has become due at once, so the first post needn't wait for the next tick.
    activity.hurry()
    return c.json({ success: true })
  })

  routes.post('/toggle-pause', async (c) => {
    const character = await namedCharacter(c)
    // The same body is checked a second time, now for `paused`, so `checkedBody` has to allow
    // repeated reads of one request.
    const { paused } = await checkedBody(c, Pause)
    if (!plans.isOn(character)) throw new Refusal(400, '朋友圈还没有开启')
    // Replies with the state that `plans.pause` returns, since a toggling client hasn't said which
    // one it expects.
    return once(c, () => ({ success: true, paused: plans.pause(character, paused) }))
  })

  routes.post('/disable', async (c) => {
    plans.disable(await namedCharacter(c))
    return c.json({ success: true })
  })

  /** With `agent_id`, only that character's visits. */
  routes.get('/visitors', (c) => {
    const key = c.req.query('agent_id')
    // Indexed by id because visits hold ids, while the reply needs the key, name and face.
    const known = new Map(records.list(c.get('account')).map((one) => [one.id, one]))
    const visits = store.use(momentVisits).latest(c.get('account'), key ? characterOf(c, key).id : undefined)
    const visitors = visits.flatMap(({ character_id, created_at }): MomentVisitor[] => {
      const who = known.get(character_id)
      // A visit by a character that is no longer in the account's list is left out.
      if (!who) return []
      return [{ who: who.key, name: who.name, avatar: faceOf(who).avatar ?? '', ts: localTime(created_at) }]
    })
    return c.json({ success: true, visitors })
  })

  routes.post('/visited', async (c) => {
    // The time comes from the service's clock, not from the client.
    switches.change((await namedCharacter(c)).id, { visited_at: now() })
    return c.json({ success: true })
  })
  return routes
}
