import { isPictureOnly } from '../../../conversation/chatkit/bubbles/pictureKinds.ts'
import { groupStarKindOf } from '../../../conversation/chatkit/coins/starCard.ts'
import { isGiftCardText } from '../../../conversation/chatkit/gifts/giftCard.ts'
import { clockTime, daysBetween, formatTime } from '../../../kit/time.ts'
import type { GroupMessage } from '../groupRecord.ts'

const DIVIDER_GAP_MS = 300_000

/** Only the user sends cards: a member who imitates their text stays a bubble. */
export function rowKindOf(message: GroupMessage) {
  if (message.type !== 'user') return message.type
  return groupStarKindOf(message) ?? (isGiftCardText(message.text) ? 'gift' : 'user')
}

/** The label of the divider before a message; undefined when none is due. */
export function dividerOf({ timestamp }: GroupMessage, previous: GroupMessage | undefined) {
  if (previous && timestamp - previous.timestamp <= DIVIDER_GAP_MS) return
  if (!timestamp) return ''
  return daysBetween(timestamp) === 0 ? clockTime(timestamp) : formatTime(timestamp, 'M/D HH:mm')
}

export const isFrameless = ({ type, text, images }: GroupMessage) =>
  isPictureOnly({ role: type, content: text, images })

/** A message, and for one of the user's the replies that follow it directly. */
export function exchangeOf(messages: GroupMessage[], message: GroupMessage): GroupMessage[] {
  const place = messages.indexOf(message)
  if (place < 0) return []
  if (message.type !== 'user') return [message]
  const end = messages.findIndex(({ type }, index) => index > place && type !== 'agent')
  return messages.slice(place, end < 0 ? undefined : end)
}
