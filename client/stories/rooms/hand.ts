// What the player has ready for a room's next turns. On the device it outlives the closed room.
import { oneOf, recordOf, textOf } from '../../../contract/fields.ts'
import type { SideCard, StoryRecord } from '../../../contract/play/story.ts'
import { deviceStorage } from '../../kit/storage.ts'

const sideActions = ['whisper', 'plant'] as const
export type SideAction = (typeof sideActions)[number]

export const emptyHand = () => ({
  /** Borrowed lines that are written but not yet said. */
  lines: [] as string[],
  /** The character whose action panel is open. */
  picked: '',
  side: undefined as { action: SideAction; name: string } | undefined,
  sideText: '',
  whisper: null as SideCard | null,
  plant: null as SideCard | null,
  direction: '',
})
type Hand = ReturnType<typeof emptyHand>

const keyOf = (id: string) => `st_unsent_cards_${id}` as const

/** The lines aren't among it: they wait like the line of any story. */
export function keepHand(
  id: string,
  { whisper, plant, direction, side, sideText }: Omit<Hand, 'lines' | 'picked'>,
) {
  if (whisper || plant || direction || sideText)
    deviceStorage.setJson(keyOf(id), { whisper, plant, direction, side, sideText })
  else deviceStorage.remove(keyOf(id))
}

function cardOf(value: unknown): SideCard | null {
  const { name, text } = recordOf(value)
  return typeof name === 'string' && typeof text === 'string' ? { name, text } : null
}

function sideOf(value: unknown): Hand['side'] {
  const { action, name } = recordOf(value)
  const known = oneOf(action, sideActions)
  return known && typeof name === 'string' ? { action: known, name } : undefined
}

/** Without what a turn has taken after all. */
export function notTaken(
  { whisper, plant, direction }: Pick<Hand, 'whisper' | 'plant' | 'direction'>,
  { god }: Pick<StoryRecord, 'god'>,
) {
  const left = (card: SideCard | null, taken: { who: string; text: string }[] = []) =>
    taken.some(({ who, text }) => who === card?.name && text === card.text) ? null : card
  return {
    whisper: left(whisper, god?.whispers),
    plant: left(plant, god?.plants),
    direction: god?.directs.includes(direction.trim()) ? '' : direction,
  }
}

export function keptHand(story: Pick<StoryRecord, 'id' | 'god'>) {
  const { whisper, plant, direction, side, sideText } = recordOf(deviceStorage.json(keyOf(story.id)))
  const kept = { whisper: cardOf(whisper), plant: cardOf(plant), direction: textOf(direction) }
  return { ...notTaken(kept, story), side: sideOf(side), sideText: textOf(sideText) }
}
