/*
 * Folds the events of a streamed answer into a state that tells which bubbles are ready and which
 * text still waits. Each step returns a new object and leaves the one before untouched, so the
 * shared `newReply` can start one reply after another. Growing text gives up its complete
 * sentences early, and `done` splits the remainder within what is left of the bubble limit.
 */
import type { PrivateChatStreamEvent } from '../../../contract/chat/privateChat.ts'
import { MOST_BUBBLES, splitReplyIntoBubbles, takeFinishedSentences } from './replySplit.ts'

interface Reply {
  /** Received text that isn't a bubble yet. */
  pending: string
  /** The bubbles that the last event has finished. */
  finished: string[]
  /**
   * Bubbles split off from growing text so far; segments don't count.
   */
  splitOff: number
  pictures: string[]
  /** Something has come that is worth keeping when the stream breaks. */
  hasContent: boolean
  isEnded: boolean
}

export const newReply: Reply = {
  pending: '',
  finished: [],
  splitOff: 0,
  pictures: [],
  hasContent: false,
  isEnded: false,
}

/** What one event does to a reply. With `isOneBubble` its text isn't split. */
export function foldReply(before: Reply, event: PrivateChatStreamEvent, isOneBubble: boolean): Reply {
  // Without this reset, an event that finishes nothing would hand out the previous bubbles again.
  const reply = { ...before, finished: [] }
  switch (event.type) {
    case 'content': {
      // One bubble stays reserved for the rest: with a limit of 3, at most 2 leave early. At 0 the
      // whole text stays pending.
      const most = isOneBubble ? 0 : MOST_BUBBLES - 1 - reply.splitOff
      const { sentences, rest } = takeFinishedSentences(reply.pending + event.content, most)
      const hasContent = reply.hasContent || event.content.trim() !== ''
      return {
        ...reply,
        pending: rest,
        finished: sentences,
        splitOff: reply.splitOff + sentences.length,
        hasContent,
      }
    }
    case 'segment':
      return {
        ...reply,
        pending: '',
        finished: event.content.trim() ? [event.content] : [],
        hasContent: true,
      }
    case 'done': {
      // At most 2 bubbles were split off before, so the limit passed here is at least 1 and the
      // group size never divides by zero.
      const finished = isOneBubble
        ? [reply.pending.trim()].filter(Boolean)
        : splitReplyIntoBubbles(reply.pending, MOST_BUBBLES - reply.splitOff)
      return { ...reply, pending: '', finished, splitOff: 0, isEnded: true }
    }
    // The waiting text is dropped without a bubble, but the reply counts as ended, so `readReply`
    // doesn't ask for a repeat.
    case 'error':
    case 'content_intercepted':
    case 'safety_intervention':
      return { ...reply, pending: '', isEnded: true }
    case 'images':
    case 'sticker': {
      const pictures = [...reply.pictures, ...(event.type === 'images' ? event.images : [event.url])].filter(
        Boolean,
      )
      return { ...reply, pictures, hasContent: reply.hasContent || pictures.length > 0 }
    }
    default:
      return reply
  }
}
