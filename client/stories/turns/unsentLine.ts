// The line of a turn waits on the device until the turn is whole, also while its story is closed.
import { recordOf } from '../../../contract/fields.ts'
import type { SideCard, StoryRecord } from '../../../contract/play/story.ts'
import { deviceStorage } from '../../kit/storage.ts'

const keyOf = (id: string) => `st_unsent_${id}` as const

export const keepLine = (id: string, text: string) => deviceStorage.setText(keyOf(id), text)
export const forgetLine = (id: string) => deviceStorage.remove(keyOf(id))
export const keptText = (id: string) => deviceStorage.text(keyOf(id)) ?? ''

/** Empty when the service has written the line after all. */
export function keptLine({ id, turns }: Pick<StoryRecord, 'id' | 'turns'>) {
  const line = keptText(id)
  const isWritten = (part: string) => turns.some(({ text }) => text === part)
  // Lines that were said together in a room stand apart in its transcript
  return isWritten(line) || line.split('\n').every(isWritten) ? '' : line
}

const cardsOf = (id: string) => `st_unsent_cards_${id}` as const

export interface SideCards {
  whisper: SideCard | null
  plant: SideCard | null
}

/** The cards of a room wait in the same way. */
export function keepCards(id: string, { whisper, plant }: SideCards) {
  if (whisper || plant) deviceStorage.setJson(cardsOf(id), { whisper, plant })
  else deviceStorage.remove(cardsOf(id))
}

function cardOf(value: unknown): SideCard | null {
  const { name, text } = recordOf(value)
  return typeof name === 'string' && typeof text === 'string' ? { name, text } : null
}

/** Without those that a turn has taken after all. */
export function notTaken({ whisper, plant }: SideCards, { god }: Pick<StoryRecord, 'god'>): SideCards {
  const left = (card: SideCard | null, taken: { who: string; text: string }[] = []) =>
    taken.some(({ who, text }) => who === card?.name && text === card.text) ? null : card
  return { whisper: left(whisper, god?.whispers), plant: left(plant, god?.plants) }
}

export function keptCards(story: Pick<StoryRecord, 'id' | 'god'>) {
  const { whisper, plant } = recordOf(deviceStorage.json(cardsOf(story.id)))
  return notTaken({ whisper: cardOf(whisper), plant: cardOf(plant) }, story)
}
