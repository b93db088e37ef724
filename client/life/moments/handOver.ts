// What other screens leave in the tab's storage before they open the moments page.
import { idOf, recordOf, textOf } from '../../../contract/fields.ts'
import { tabStorage } from '../../kit/storage.ts'

const CHARACTER = 'moments_agent'
const FILTER = 'moments_view_only'

/** The character whose profile is to open; its id is empty when there is none. */
export function handedCharacter() {
  const { agent_id, id, name, avatar, avatarImage, emoji, persona } = recordOf(tabStorage.json(CHARACTER))
  return {
    id: idOf(agent_id) || idOf(id),
    name: textOf(name),
    avatar: textOf(avatar),
    avatarImage: textOf(avatarImage),
    emoji: textOf(emoji),
    persona: textOf(persona),
  }
}

export const forgetHandedCharacter = () => tabStorage.remove(CHARACTER)

/** The character to whose posts the feed is to be filtered; it counts for one visit. */
export function takeHandedFilter() {
  const { id } = recordOf(tabStorage.json(FILTER))
  tabStorage.remove(FILTER)
  return idOf(id)
}
