import { chatTsToMillis, type GiftBox, type MusicCard } from '../../../contract/chat/chat.ts'
import { type CopiedMessage, idFromTime } from '../../../contract/chat/privateChat.ts'
import { fieldsOf, listOf, optionalNumber, optionalText, textOf, textsOf } from '../../../contract/fields.ts'
import type { StarCard } from '../../conversation/chatkit/coins/starCard.ts'
import { replaceEnded } from '../../conversation/chatkit/markup/markup.ts'
import { isPutIn } from '../../conversation/chatkit/markup/markupRules.ts'
import { parseMusicCard } from '../../conversation/chatkit/music/musicCard.ts'
import { starOf } from '../cards/cardTexts.ts'

export interface PrivateMessage extends CopiedMessage {
  /** Stored before messages had an `id`; the service may know it under another one. */
  isOld?: boolean
  /** The service hasn't taken it, so that the user can send it again. */
  isUnsent?: true
  /** The service has taken it, and its reply hasn't come yet. */
  isAwaited?: true
  star?: StarCard
  giftBox?: GiftBox
  musicCard?: MusicCard
  /** Nobody has asked for it. */
  proactive?: boolean
}

export type NewMessage = Omit<PrivateMessage, 'id' | 'ts'> & { ts?: number }

/** The random part keeps messages apart that two devices make in the same millisecond. */
export const newMessageId = (ts: number) => ts * 1000 + Math.floor(Math.random() * 1000)

/** The service's stamps count microseconds; milliseconds are what tells pushed messages apart. */
function timeOf(ts: unknown): number {
  const [stamp, millis] = /^\d{8}_\d{6}_(\d{3})/.exec(optionalText(ts) ?? '') ?? []
  return stamp ? chatTsToMillis(stamp) + Number(millis) : Math.max(0, optionalNumber(ts) ?? 0)
}

/** Reads a stored or received list entry by entry. A message without a time has `ts` and `id` 0. */
export function messagesOf(list: unknown): PrivateMessage[] {
  let previous = -1
  return listOf(list, (entry) => {
    const fields = fieldsOf(entry)
    if (!fields) return
    const ts = typeof fields.ts === 'number' ? fields.ts : timeOf(fields.ts)
    const id = optionalNumber(fields.id)
    const message: PrivateMessage = {
      id: id ?? (ts && idFromTime(ts, previous)),
      role: fields.role === 'user' ? 'user' : 'assistant',
      content: textOf(fields.content),
      ts,
    }
    previous = message.id
    if (id === undefined) message.isOld = true
    if (fields.isUnsent === true) message.isUnsent = true
    if (fields.isAwaited === true) message.isAwaited = true
    if (fields.images) message.images = textsOf(fields.images)
    const quoted = fieldsOf(fields.replyTo)
    if (quoted) message.replyTo = { role: textOf(quoted.role), content: textOf(quoted.content) }
    if (fields.star) message.star = starOf(fields.star)
    if (fields.instead) message.instead = listOf(fields.instead, optionalNumber)
    return message
  })
}

/** What the backup, the home screen and the service read. */
export const storedFormOf = ({
  id,
  isOld,
  isUnsent,
  isAwaited,
  role,
  content,
  ts,
  images,
  replyTo,
  star,
  instead,
}: PrivateMessage) => ({
  id: isOld ? undefined : id,
  role,
  content,
  ts,
  images: images?.length ? images : undefined,
  replyTo,
  star,
  instead,
  isUnsent,
  isAwaited,
})

/** Gives messages without a time one each, rising in the order of the list. */
export function stampMissingTimes(messages: PrivateMessage[], now: number): PrivateMessage[] {
  let next = now
  return messages.map((message) => {
    if (message.ts) return message
    const ts = next++
    return { ...message, ts, id: idFromTime(ts) }
  })
}

export const union = (...lists: (string[] | undefined)[]) => [
  ...new Set(lists.flatMap((list = []) => list.map((address) => address.trim())).filter(Boolean)),
]

const withoutPictureMarks = (text: string) =>
  replaceEnded(text, /!?\[IMG[^[\]]*\]/g, ']', () => '')
    .replace(/\n{2,}/g, '\n')
    .trim()

function withLiftedImages<Message extends NewMessage>(message: Message): Message | undefined {
  const { role, content } = message
  if (!content.includes('![') && !content.includes('[IMG')) return message
  const found: string[] = []
  const isTyped = (words: string, address: string) => role === 'user' && !isPutIn(words, address)
  const words = replaceEnded(
    content,
    /!\[([^[\]]*)\]\(([^\s()]+)\)/g,
    ')',
    (all, name = '', address = '') => {
      if (isTyped(name, address)) return all
      found.push(address)
      return ''
    },
  )
  const text = role === 'user' ? words.trim() : withoutPictureMarks(words)
  const images = union(message.images, found)
  return text || images.length ? { ...message, content: text, images } : undefined
}

/** Moves markdown pictures into `images` and drops picture markers; a message of which nothing is left goes. */
export const liftImages = <Message extends NewMessage>(messages: Message[]): Message[] =>
  messages.map(withLiftedImages).filter((message) => message !== undefined)

export function attachMusicCards<Message extends NewMessage>(messages: Message[]): Message[] {
  return messages.map((message) => {
    // Histories are long, and few messages can hold a song
    const mayHoldSong = message.role === 'assistant' && /\[music:|:\/\//.test(message.content)
    const musicCard = mayHoldSong && parseMusicCard(message.content)
    return musicCard ? { ...message, musicCard } : message
  })
}
