// The line of a turn waits on the device until the turn is whole, also while its story is closed.
import type { StoryRecord } from '../../../contract/play/story.ts'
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
