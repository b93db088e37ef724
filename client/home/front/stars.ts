import { ref, shallowRef } from 'vue'
import type { Router } from 'vue-router'
import { safeAddress } from '../../kit/addresses.ts'
import { openPrivateChat } from '../../shell/openPrivateChat.ts'
import { agentStore } from '../../shell/stores/agentStore.ts'
import { type FavoriteEntry, favoritesStore } from '../../shell/stores/favourites.ts'
import { withCurrentLooks } from './candidates.ts'

/** The starred characters as the home screen shows them. */
export const stars = shallowRef<FavoriteEntry[]>([])
export const isPickerOpen = ref(false)

export function openFavouritePicker() {
  isPickerOpen.value = true
}

export function reloadStars() {
  stars.value = withCurrentLooks(favoritesStore.list())
}

/** As the recent list names the same character. */
export const starKey = ({ type, id }: FavoriteEntry) => `${type === 'rerev' ? 'friend' : 'agent'}:${id}`

/** Some entries hold a picture address in the field where others hold an emoji. */
export function starFace({ avatar, avatarImage, emoji }: FavoriteEntry) {
  const glyph = [emoji, avatar].find((text) => text && !safeAddress(text, 'picture'))
  return { picture: avatarImage || safeAddress(avatar, 'picture'), glyph }
}

export function openStar(router: Router, { type, id, name, avatar }: FavoriteEntry) {
  if (type === 'rerev') void router.push(`/chat/${encodeURIComponent(id)}`)
  else openPrivateChat(router, agentStore.getAgentById(id) ?? { id, name: name || id, avatar })
}
