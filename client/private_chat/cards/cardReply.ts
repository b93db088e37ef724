/*
 * Sends a request for an answer to a card, gathers the streamed events into one text and a list of
 * pictures, and adds them to the history only after the stream has ended. A response that isn't ok
 * leaves the history untouched, while a stream that breaks midway still keeps what had arrived.
 */
import { privateChatEventOf } from '../../../contract/chat/privateChat.ts'
import { readDataLines } from '../../kit/dataLines.ts'
import { refreshCredits } from '../../shell/stores/userStore.ts'
import type { PrivateMessage } from '../history/privateMessage.ts'
import { privateChatClient } from '../privateChatClient.ts'
import { attachReplyPictures } from '../reply/replyPictures.ts'
import type { ChatState } from '../useChatState.ts'

const CARD_HISTORY = 8

/** Lets the agent answer the card that was just added. The chat isn't busy meanwhile, and a failure stays silent. */
export async function runCardReply(
  { history, agent, bigEvent, requestFor }: ChatState,
  card: PrivateMessage | undefined,
  instruction: string,
) {
  const start = history.nextTime()
  const pictures: string[] = []
  let text = ''
  let written: number[] | undefined
  let isWhole = false

  // A content event adds to the text, but a segment replaces all of it unless it is empty: "Hel"
  // and "lo", then the segment "Hello!", leave "Hello!".
  function take(value: unknown) {
    const event = privateChatEventOf(value)
    if (event?.type === 'content') text += event.content
    else if (event?.type === 'segment') text = event.content || text
    else if (event?.type === 'big_event') bigEvent.value = event.event
    else if (event?.type === 'images') pictures.push(...event.images)
    else if (event?.type === 'sticker') pictures.push(event.url)
    else if (event?.type === 'done') {
      written = event.written
      isWhole = true
    }
  }

  try {
    const request = { ...requestFor(instruction, CARD_HISTORY), message_id: card?.id }
    const response = await privateChatClient.reply(request)
    if (!response.ok) return
    // The await has to stand first: take may set isWhole while the lines are read, and the value
    // is looked up only afterwards.
    isWhole = (await readDataLines(response.body, take)) || isWhole
  } catch {
    // The service may have written the reply all the same
  }
  const reply = text.trim()
  // An empty list marks the bubbles as cut off, which lets the exchange of histories replace them
  // later with the service's version.
  const instead = isWhole ? written : []
  const bubbles = reply ? history.append({ role: 'assistant', content: reply, instead }) : []
  attachReplyPictures(history, pictures, start, agent.value.name)
  if (!isWhole) history.replyBrokeOff(bubbles, false)
  void refreshCredits()
}
