import { type PrivateMessage, union } from '../history/privateMessage.ts'
import { splitActionParts, takeOwnPictures } from '../replyText.ts'

/** Replies that follow each other more closely than this are drawn as one group. */
const GROUP_MS = 4000

/** One drawn row. Menus and replay act on `source`, of which it may show only a part. */
export interface DisplayRow {
  key: string | number
  source: PrivateMessage
  content: string
  images: string[]
  _isAction: boolean
  _imageOnly: boolean
  /** The row shows the message's song. */
  hasSong: boolean
  _grpKey: number
  _grpFirst: boolean
}

const none: string[] = []

function partsOf(message: PrivateMessage, splitsActions: boolean) {
  const { role, content, images = none } = message
  if (role === 'user' || !content) return [{ text: content, isAction: false, images }]
  const isPlain = !splitsActions && images.length === 0 && !content.includes('![')
  if (isPlain && content.trim()) return [{ text: content.trim(), isAction: false, images }]
  const { text, pictures } = takeOwnPictures(content)
  const actions = splitsActions ? splitActionParts(text) : []
  const texts = actions.length > 1 ? actions : text ? [{ text, isAction: false }] : []
  const parts = texts.map(({ text, isAction }) => ({ text, isAction, images: none }))
  if (pictures.length || images.length)
    parts.push({ text: '', isAction: false, images: union(pictures, images) })
  return parts
}

export function buildDisplayRows(messages: PrivateMessage[], splitsActions: boolean): DisplayRow[] {
  const rows: DisplayRow[] = []
  let group = 0
  let latest = 0
  for (const source of messages) {
    const parts = partsOf(source, splitsActions)
    const songPart = source.musicCard ? parts.findLastIndex(({ text, isAction }) => text && !isAction) : -1
    parts.forEach(({ text, isAction, images }, place) => {
      const followsReply = source.role === 'assistant' && rows.at(-1)?.source.role === 'assistant'
      const joins = followsReply && (place > 0 || Math.abs(source.ts - latest) < GROUP_MS)
      if (!joins) group++
      latest = Math.max(latest, source.ts)
      rows.push({
        key: place ? `${source.id}.${place}` : source.id,
        source,
        content: text,
        images,
        _isAction: isAction,
        _imageOnly: !text && images.length > 0,
        hasSong: place === songPart,
        _grpKey: group,
        _grpFirst: !joins,
      })
    })
  }
  return rows
}
