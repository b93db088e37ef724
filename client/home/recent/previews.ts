/*
 * Turns the last message of a private or group chat into one line of text and a time for the chat
 * lists. Both kinds of chat pick their own fields and speaker, then share one formatter; a chat
 * without messages gives an empty text and 0.
 */
import { type Fields, fieldsOf } from '../../../contract/fields.ts'
import { toMillis } from '../../kit/time.ts'
import { type GroupRecord, lastPrivateMessage } from './records.ts'

interface Preview {
  text: string
  /** Epoch milliseconds, 0 when unknown. */
  stamp: number
}

/** On one line. */
export const cleanText = (value: unknown) =>
  typeof value === 'string' ? value.replace(/\s+/g, ' ').trim() : ''

function preview(words: unknown, speaker: string, { images }: Fields, time: unknown): Preview {
  // Words win over pictures; the placeholder appears only when the words are blank, so a picture
  // sent by the user reads "我：[图片]".
  const text = cleanText(words) || (Array.isArray(images) && images.length > 0 ? '[图片]' : '')
  return { text: speaker ? `${speaker}：${text}`.trim() : text, stamp: toMillis(time) }
}

const none: Preview = { text: '', stamp: 0 }

/** The last message of the private chat with an agent, as the device keeps it. */
export function privateChatPreview({ id }: { id: string }): Preview {
  const message = lastPrivateMessage(id)
  if (!message) return none
  const { role, content, text, ts, timestamp } = message
  return preview(content || text, role === 'user' ? '我' : '', message, ts || timestamp)
}

export function groupChatPreview({ messages }: Pick<GroupRecord, 'messages'>): Preview {
  const message = fieldsOf(messages.at(-1))
  if (!message) return none
  const { type, name, text, content, timestamp, ts } = message
  // A message of any other type is shown without a speaker.
  const speaker = type === 'agent' ? cleanText(name) : type === 'user' ? '我' : ''
  return preview(text || content, speaker, message, timestamp || ts)
}
