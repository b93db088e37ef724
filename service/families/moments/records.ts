// Stored rows as the client gets them.
import {
  type MomentComment,
  type MomentFace,
  type MomentPost,
  type MomentsAgent,
  USER,
} from '../../../contract/characters/moments.ts'
import type { Service } from '../../service.ts'
import type { Life } from '../../simulation/lifeState.ts'
import { characters, type StoredCharacter } from '../../store/characters/characters.ts'
import { lives } from '../../store/life/lives.ts'
import type { FullPost } from '../../store/life/momentPosts.ts'
import { momentSwitches } from '../../store/life/momentSwitches.ts'
import { localTime } from '../../store/localTime.ts'
import { DAY_MS } from '../../time.ts'

/** An inline picture would be repeated in every post, so it gets an address. */
export function faceOf({ key, avatar, agent }: StoredCharacter): MomentFace {
  // An avatar is one of three things: an address, sent out as it is; a `data:` picture, replaced
  // by a path of this service; or anything else, which goes out as the emoji with an empty
  // `avatar`. So '/a.png' matches here, while '🐱' reaches the last return.
  const isAddress = /^(https?:\/\/|\/)/.test(avatar)
  if (isAddress) return { avatar, emoji: agent?.emoji }
  // The key becomes one segment of a path, so a slash in it has to be encoded.
  if (avatar.startsWith('data:'))
    return { avatar: `/api/moments/avatar/${encodeURIComponent(key)}`, emoji: agent?.emoji }
  return { avatar: '', emoji: avatar }
}

/**
 * `days_with_user` counts the first day as 1: a character made 25 hours ago gives floor(1.04) + 1
 * = 2, and a creation time ahead of the clock still gives 1. A pause by the user sets `paused` but
 * leaves `pause_reason` empty; only a lack of credits gets a text.
 */
export function agentRecord({ store, now }: Service, character: StoredCharacter): MomentsAgent {
  const { id, account, key, name, kind, occupation, createdAt } = character
  const { is_enabled, is_free, paused_by, cover } = store.use(momentSwitches).of(id)
  const life = store.use(lives).find(account, key)
  // The state is JSON text and is parsed only for a life that is switched on. Otherwise `home`
  // stays undefined and the address comes out empty.
  const home = life?.is_enabled ? (JSON.parse(life.state) as Life).environment : undefined
  return {
    agent_id: key,
    slug: key,
    name,
    ...faceOf(character),
    enabled: Boolean(is_enabled || is_free),
    paused: paused_by !== '',
    pause_reason: paused_by === 'credits' ? '积分不足，朋友圈已暂停，充值后自动恢复' : '',
    cover,
    persona: occupation,
    is_agent: kind === 'agent',
    is_wx: kind === 'agent',
    life_enabled: Boolean(life?.is_enabled),
    address: [home?.city, home?.district].filter(Boolean).join(' · '),
    days_with_user: Math.max(0, Math.floor((now() - createdAt) / DAY_MS)) + 1,
  }
}

/**
 * The column holds a JSON list, so a post without pictures has the text '[]' and not null.
 */
export const picturesOf = ({ pictures }: { pictures: string }): string[] => JSON.parse(pictures)

export function postRecords({ store }: Service, posts: FullPost[]): MomentPost[] {
  // Shared by all posts of the call, so a character is looked up once. One that isn't found is
  // kept as undefined too, which is why the test is `has` and not the value.
  const known = new Map<number, StoredCharacter | undefined>()
  function characterOf(id: number | null) {
    if (id === null) return
    if (!known.has(id)) known.set(id, store.use(characters).byId(id))
    return known.get(id)
  }
  // A null id stands for the user. A character that no longer exists gives 'agent:' with no key.
  const markOf = (id: number | null) => (id === null ? USER : `agent:${characterOf(id)?.key ?? ''}`)

  /** An answer to a reply joins the thread of the comment that the reply is under. */
  function threadsOf({ comments }: FullPost) {
    const threads: MomentComment[] = []
    // For each comment placed so far, the top comment of its thread and its own author's name.
    // With 2 under 1 and 3 under 2, comment 3 lands in the replies of 1, while its `reply_to_name`
    // is the author of 2.
    const placed = new Map<number | null, { thread: MomentComment; name: string }>()
    // A parent has to come before its replies in this list. A comment whose parent isn't placed
    // yet starts a thread of its own.
    for (const { id, character_id, parent_id, content, created_at } of comments) {
      const name = characterOf(character_id)?.name ?? '我'
      const parent = placed.get(parent_id)
      const comment: MomentComment = {
        id: String(id),
        author: markOf(character_id),
        name,
        content,
        ts: localTime(created_at),
        reply_to_name: parent?.name,
        replies: [],
      }
      const siblings = parent?.thread.replies ?? threads
      siblings.push(comment)
      placed.set(id, { thread: parent?.thread ?? comment, name })
    }
    return threads
  }

  return posts.map((post) => {
    const author = characterOf(post.character_id)
    return {
      id: String(post.id),
      author: post.character_id === null ? USER : (author?.key ?? ''),
      author_name: author?.name,
      author_info: author && faceOf(author),
      content: post.content,
      ts: localTime(post.created_at),
      images: picturesOf(post),
      image_pending: post.isPicturePending,
      visibility: post.is_private ? 'only_user' : 'public',
      only_you: Boolean(post.is_private),
      pinned: Boolean(post.is_pinned),
      likes: [...post.likers.map(markOf), ...(post.is_liked_by_user ? [USER] : [])],
      liked_by_me: Boolean(post.is_liked_by_user),
      comments: threadsOf(post),
    }
  })
}
