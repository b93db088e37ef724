// What the book page tells the window that embeds it. The page itself listens to no messages.
import { numberOf, recordOf } from '../../../contract/fields.ts'

/** In CSS pixels of the book page's window. */
export interface PageRect {
  x: number
  y: number
  w: number
  h: number
}

type Book3dMessage = { type: 'book3d-close' | 'book3d-take' } | { type: 'book3d-rect'; rect: PageRect }

export function postToHost(message: Book3dMessage) {
  try {
    window.parent.postMessage(JSON.stringify(message), '*')
  } catch {
    // Nobody is there to tell
  }
}

export function readBookMessage(data: unknown): Book3dMessage | undefined {
  let message: Record<string, unknown>
  try {
    message = recordOf(typeof data === 'string' ? JSON.parse(data) : data)
  } catch {
    return
  }
  const { type } = message
  if (type === 'book3d-close' || type === 'book3d-take') return { type }
  if (type !== 'book3d-rect' || !message.rect) return
  const { x, y, w, h } = recordOf(message.rect)
  return { type, rect: { x: numberOf(x, 0), y: numberOf(y, 0), w: numberOf(w, 0), h: numberOf(h, 0) } }
}
