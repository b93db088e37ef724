/*
 * Brings friends and agents into one common shape, so that both can be offered for starring in one
 * list. The same shape refreshes the stars that were set earlier: each is matched by type and id
 * together and takes over the fields of its match. Loading the candidates asks for the friends
 * anew, whereas the refresh is synchronous and works with the lists at hand.
 */
import { displayedAgent } from '../../../contract/characters/agent.ts'
import { firstCharacter } from '../../kit/firstCharacter.ts'
import { agentStore, isHiddenAgent } from '../../shell/stores/agentStore.ts'
import { type FavoriteEntry, favoritesStore } from '../../shell/stores/favourites.ts'
import { cachedFriends, listedFriends, loadFriends } from '../recent/friendList.ts'
import type { FriendRecord } from '../recent/records.ts'
import { friendPicture } from '../recent/roleEntry.ts'

/** A character that can be starred. */
export interface Candidate extends Omit<FavoriteEntry, 'addedAt'> {
  added: boolean
}

type Plain = Omit<Candidate, 'added'>

function friendCandidate(friend: FriendRecord): Plain {
  const { slug, name, avatar } = friend
  const avatarImage = friendPicture(friend)
  // An avatar serves as the glyph only when the friend has no picture. Next comes the first
  // character of the name, and 👤 when that is empty too.
  const glyph = avatar && !avatarImage ? avatar : firstCharacter(name)
  return { type: 'rerev', id: slug, name: name || slug, avatar, avatarImage, emoji: glyph || '👤' }
}

const agentCandidates = () =>
  agentStore
    .getAgents()
    .map(displayedAgent)
    .map(
      ({ id, name, avatar, avatarImage, emoji }): Plain => ({
        type: 'agent',
        id,
        name: name || '未命名',
        avatar: avatar || '',
        avatarImage: avatarImage || '',
        emoji: emoji || '🤖',
      }),
    )

/**
 * A star keeps the name and picture of the day it was set; the character may have been edited since, or deleted on
 * another device.
 */
export function withCurrentLooks(entries: FavoriteEntry[]): FavoriteEntry[] {
  const listed = listedFriends()
  // An empty list removes nothing, or every friend's star would vanish while there is no list to
  // compare with. Stars of agents are never dropped here.
  const isGone = ({ type, id }: FavoriteEntry) =>
    type === 'rerev' && listed.length > 0 && !listed.some(({ slug }) => slug === id)
  const known = [...cachedFriends().map(friendCandidate), ...agentCandidates()]
  // Where nothing matches, the second spread adds nothing and the entry keeps its stored name and
  // picture.
  return entries
    .filter((entry) => !isGone(entry))
    .map((entry) => ({
      ...entry,
      ...known.find(({ type, id }) => type === entry.type && id === entry.id),
    }))
}

/** All characters that can be starred; `last` when the service can't be reached. */
export async function loadCandidates(last: Candidate[]): Promise<Candidate[]> {
  try {
    const friends = await loadFriends()
    // Leads to the catch below, so that a missing list also gives the caller's last one.
    if (!friends) throw new Error('No list of characters')
    if (!agentStore.loaded) await agentStore.loadAgents(true)
    const offered = friends.filter(({ slug }) => !isHiddenAgent(slug)).map(friendCandidate)
    return [...offered, ...agentCandidates()].map((one) => ({
      ...one,
      added: favoritesStore.has(one.type, one.id),
    }))
  } catch (failure) {
    console.error('加载角色列表失败', failure)
    return last
  }
}
