// The name, picture and emoji under which somebody is shown.
import {
  type MomentComment,
  type MomentPost,
  type MomentsAgent,
  type MomentVisitor,
  USER,
} from '../../../contract/characters/moments.ts'
import { isHiddenAgent } from '../../shell/stores/agentStore.ts'
import { userStore } from '../../shell/stores/userStore.ts'
import { bareId, OWN_POST } from './posts.ts'

/** Fits the props of `Avatar`. */
export interface Face {
  name: string
  picture: string
  glyph: string
}

/**
 * Sets both how many are named and from when on the total is added.
 */
const NAMED_LIKERS = 3

/** The address if an avatar may be loaded from it, else empty. */
export function usablePicture(address = '') {
  // The test is case-sensitive and runs after trimming: ' /api/a.png ' gives '/api/a.png', while
  // 'a.png' gives ''.
  const trimmed = address.trim()
  return /^(https?:\/\/|\/api\/|data:image)/.test(trimmed) ? trimmed : ''
}

export const findAgent = (agents: MomentsAgent[], id: string) =>
  agents.find(({ agent_id }) => agent_id === id)

/**
 * For lists to choose from. `findAgent` doesn't check for hidden characters, so their posts can
 * still get a face.
 */
export const listedAgents = (agents: MomentsAgent[]) =>
  agents.filter(({ agent_id }) => !isHiddenAgent(agent_id))

/**
 * The faces here are all built through this function, so none carries an unchecked address or an
 * empty glyph.
 */
const characterFace = (name: string, picture?: string, emoji?: string): Face => ({
  name,
  picture: usablePicture(picture),
  glyph: emoji || '🤖',
})

/**
 * A name of blanks only counts as none.
 */
const userFace = () =>
  characterFace(userStore.username.trim() ? userStore.username : '我', userStore.avatarUrl, '🙋')

export const agentFace = ({ agent_id, name, avatar, emoji }: MomentsAgent) =>
  characterFace(name || agent_id, avatar, emoji)

function faceOf(who: string, agents: MomentsAgent[]) {
  if (who === USER || who === OWN_POST) return userFace()
  // An unknown character still gets a face: its id as the name, no picture and the default glyph.
  return agentFace(findAgent(agents, bareId(who)) ?? { agent_id: bareId(who) })
}

export function authorFace(post: MomentPost, agents: MomentsAgent[]) {
  if (post.author === USER) return userFace()
  const agent = findAgent(agents, post.author)
  // What came with the post's `author_info` goes first, then the list of characters, then the
  // post's own fields. `||` lets empty strings fall through, too.
  return characterFace(
    post.author_name || post.author,
    post.author_info?.avatar || agent?.avatar || post.author_avatar,
    post.author_info?.emoji || agent?.emoji || post.author_emoji,
  )
}

export function commenterFace(
  { author, name, who_info, avatar, emoji }: MomentComment,
  agents: MomentsAgent[],
) {
  if (author === USER) return userFace()
  const agent = findAgent(agents, bareId(author))
  return characterFace(
    name || faceOf(author, agents).name,
    who_info?.avatar || agent?.avatar || avatar,
    who_info?.emoji || agent?.emoji || emoji,
  )
}

/**
 * An empty `likes_info` counts as missing, and the faces are then looked up by id.
 */
export const likerFaces = ({ likes, likes_info }: MomentPost, agents: MomentsAgent[]) =>
  likes_info?.length
    ? likes_info.map(({ name, avatar, emoji }) => characterFace(name || '?', avatar, emoji))
    : likes.map((who) => faceOf(who, agents))

export function likersLine(likes: string[], agents: MomentsAgent[]) {
  const names = likes.slice(0, NAMED_LIKERS).map((who) => faceOf(who, agents).name)
  // The total includes those named: five likes give three names and ' 等 5 人', three likes give
  // just the names.
  return names.join('、') + (likes.length > NAMED_LIKERS ? ` 等 ${likes.length} 人` : '')
}

export function visitorFace({ who, name, avatar }: MomentVisitor, agents: MomentsAgent[]) {
  const agent = findAgent(agents, who)
  // No picture is requested for a character known to have only an emoji
  const mayHavePicture = avatar ? avatar.startsWith('/api/skills/') : !agent || agent.avatar
  // The address by id is used for an avatar under `/api/skills/`, or without an avatar when the
  // character is unknown or has a picture. Another avatar, such as an https address, is taken as
  // it is.
  const isServed = who && who !== USER && mayHavePicture
  const picture = isServed ? `/api/moments/avatar/${encodeURIComponent(who)}` : avatar || agent?.avatar
  // The list's name goes first here, unlike for authors and commenters.
  return characterFace(agent?.name || name || who, picture, agent?.emoji)
}
