/*
 * Gives the pictures of a reply their place in the chat and in the album. `readReply` calls
 * `addToAlbum` directly for pictures written inside the text, and `attachReplyPictures` once the
 * reply ends.
 */
import { isSticker } from '../../conversation/chatkit/bubbles/pictureKinds.ts'
import { albumstore } from '../../shell/stores/album.ts'
import type { PrivateHistory } from '../history/historyStore.ts'
import { union } from '../history/privateMessage.ts'

export function addToAlbum(addresses: string[], sourceName: string) {
  albumstore.add(addresses.map((imageUrl) => ({ imageUrl, sourceType: 'agent', sourceName })))
}

/** Puts pictures on the last reply since the time `from`, or sends them as a message of their own. */
export function attachReplyPictures(
  history: PrivateHistory,
  addresses: string[],
  from: number,
  agentName: string,
) {
  const pictures = union(addresses)
  if (pictures.length === 0) return
  // The time limit keeps the pictures off an older answer when this reply has brought no bubble.
  const last = history.messages.value.findLast(({ role, ts }) => role === 'assistant' && ts >= from)
  if (last)
    history.update(last.id, {
      images: union(last.images, pictures),
      content: last.content.trim() && last.content,
    })
  else history.append({ role: 'assistant', content: '', images: pictures })
  // Stickers show in the chat but stay out of the album.
  addToAlbum(
    pictures.filter((address) => !isSticker(address)),
    agentName,
  )
}
