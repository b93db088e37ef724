import { extrasOf, type MessageExtras, type StoredMessage } from '../../store/chats/messages.ts'

interface Rest {
  content: string
  extras: MessageExtras
}

/** What is left of a message without one of its pictures; undefined when that is nothing. */
export function withoutPicture(message: StoredMessage, picture: string): Rest | undefined {
  const { images = [], ...others } = extrasOf(message)
  const place = images.indexOf(picture)
  const left = place < 0 ? images : images.toSpliced(place, 1)
  const content = place < 0 ? message.content.replace(`![img](${picture})`, '').trim() : message.content
  if (!content && left.length === 0) return
  // What was seen in the pictures is one text, and would still tell of the deleted one
  return { content, extras: { ...others, images: left, seen: undefined, stickers: undefined } }
}
