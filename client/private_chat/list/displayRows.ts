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

/** The rows of a reply that holds pictures, a song or actions. */
function partsOf({ content, images = none }: PrivateMessage, splitsActions: boolean) {
  const { text, pictures } = takeOwnPictures(content)
  const actions = splitsActions ? splitActionParts(text) : []
  const texts = actions.length > 1 ? actions : text ? [{ text, isAction: false }] : []
  const parts = texts.map(({ text, isAction }) => ({ text, isAction, images: none }))
  if (pictures.length || images.length)
    parts.push({ text: '', isAction: false, images: union(pictures, images) })
  return parts
}

const pictureMarkup = /!\[/
const pictureOrAction = /!\[|[（(]/

export function buildDisplayRows(messages: PrivateMessage[], splitsActions: boolean): DisplayRow[] {
  const rows: DisplayRow[] = []
  const markup = splitsActions ? pictureOrAction : pictureMarkup
  let group = 0
  let latest = 0

  function add(
    source: PrivateMessage,
    content: string,
    images: string[],
    place = 0,
    isAction = false,
    hasSong = false,
  ) {
    const followsReply = source.role === 'assistant' && rows.at(-1)?.source.role === 'assistant'
    const joins = followsReply && (place > 0 || Math.abs(source.ts - latest) < GROUP_MS)
    if (!joins) group++
    if (source.ts > latest) latest = source.ts
    rows.push({
      key: place ? `${source.id}.${place}` : source.id,
      source,
      content,
      images,
      _isAction: isAction,
      _imageOnly: !content && images.length > 0,
      hasSong,
      _grpKey: group,
      _grpFirst: !joins,
    })
  }

  for (const source of messages) {
    const { role, content, images = none, musicCard } = source
    // This runs over the whole history at every change, so the usual message takes a short way
    if (role === 'user' || !content) add(source, content, images)
    else if (!images.length && !musicCard && content.trim() && !markup.test(content))
      add(source, content.trim(), none)
    else {
      const parts = partsOf(source, splitsActions)
      const songPart = musicCard ? parts.findLastIndex(({ text, isAction }) => text && !isAction) : -1
      for (const [place, part] of parts.entries())
        add(source, part.text, part.images, place, part.isAction, place === songPart)
    }
  }
  return rows
}
