// What the player has written waits on the device until the story holds it, also while the story is closed.
import type { StoryRecord, StoryTurn } from '../../../contract/play/story.ts'
import { deviceStorage } from '../../kit/storage.ts'

const keyOf = (id: string) => `st_unsent_${id}` as const
const placeKeyOf = (id: string) => `st_unsent_place_${id}` as const

/** What the service has answered by a notice, without a turn, stands on the screen alone. */
export const unplayed = new WeakSet<StoryTurn>()
export const playedIn = (turns: StoryTurn[]) => turns.filter((turn) => !unplayed.has(turn)).length

/** `before` counts the entries that stood in the transcript before any of the text was sent. */
export function keepLine(id: string, text: string, before = 0) {
  if (text) {
    deviceStorage.setText(keyOf(id), text)
    deviceStorage.setText(placeKeyOf(id), String(before))
  } else {
    deviceStorage.remove(keyOf(id))
    deviceStorage.remove(placeKeyOf(id))
  }
}

/** Earlier versions kept no place. Where no text is kept, none was sent. */
export const keptPlace = (id: string) =>
  deviceStorage.text(keyOf(id)) ? Number(deviceStorage.text(placeKeyOf(id)) ?? 0) : Infinity

export const withoutFirst = (line: string, text: string) =>
  `${text}\n`.startsWith(`${line}\n`) ? text.slice(line.length + 1) : text

/** What is left of a text without the lines that the transcript has got since. */
export function unsaid(text: string, { turns, god }: Pick<StoryRecord, 'turns' | 'god'>, before: number) {
  const since = turns.slice(before)
  const isApart = (part: string) => since.some((turn) => turn.role === 'char' && turn.text === part)
  // Lines that were said together in a room may stand apart in its transcript
  if (text.split('\n').every(isApart)) return ''
  const said = since.filter(({ role }) => god || role === 'user')
  return said.reduce((rest, turn) => withoutFirst(turn.text, rest), text)
}

export const keptLine = (story: Pick<StoryRecord, 'id' | 'turns' | 'god'>) =>
  unsaid(deviceStorage.text(keyOf(story.id)) ?? '', story, keptPlace(story.id))
