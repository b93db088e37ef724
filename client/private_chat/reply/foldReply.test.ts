/*
 * Runs streamed reply events through `foldReply` and compares the bubbles that come out. The first
 * two tests cut one input at each possible place, in the text or in the bytes, and expect the same
 * result, since a network piece may end anywhere. The last test gives whole texts straight to the
 * splitter.
 */
import { expect, test } from 'vitest'
import { privateChatEventOf } from '../../../contract/chat/privateChat.ts'
import { readDataLines } from '../../kit/dataLines.ts'
import { foldReply, newReply } from './foldReply.ts'
import { splitReplyIntoBubbles } from './replySplit.ts'

/**
 * Carries the state from event to event and gathers `finished` after each step, because the next
 * step replaces it.
 */
function bubblesOf(events: unknown[], isOneBubble = false) {
  let reply = newReply
  return events.flatMap((value) => {
    const event = privateChatEventOf(value)
    if (!event) return []
    reply = foldReply(reply, event, isOneBubble)
    return reply.finished
  })
}
const spoken = (pieces: string[]) => [
  ...pieces.map((content) => ({ type: 'content', content })),
  { type: 'done' },
]

// In the first case two sentences leave early, and the other three share the last of the three
// bubbles.
test.each([
  ['一。二！三？四。五。', ['一。', '二！', '三？四。五。']],
  ['真的吗！？嗯……好', ['真的吗！？', '嗯……', '好']],
  ['看。![img](/api/a.png?v=1)好看吧？嗯', ['看。', '![img](/api/a.png?v=1)好看吧？', '嗯']],
  [
    '[music:Hey!|人|/a.mp3?x=1|]听吗？[这里!](https://a.cn/?q) 有',
    ['[music:Hey!|人|/a.mp3?x=1|]听吗？', '[这里!](https://a.cn/?q) 有'],
  ],
  ['这样：```\nif (!a)\nb?.c\n```懂了吗？', ['这样：```\nif (!a)\nb?.c\n```懂了吗？']],
])('%j makes the same bubbles wherever its pieces end', (text, bubbles) => {
  expect(bubblesOf(spoken(Array.from(text)))).toEqual(bubbles)
  // The cuts at 0 and at the full length add an empty piece, which must change nothing.
  for (let cut = 0; cut <= text.length; cut++) {
    expect(bubblesOf(spoken([text.slice(0, cut), text.slice(cut)]))).toEqual(bubbles)
  }
  expect(bubblesOf(spoken(Array.from(text)), true)).toEqual([text])
})

test('a recorded stream gives the same bubbles when it is cut at any byte, also without a last line break', async () => {
  // Some cuts fall inside a character, as the moon takes four bytes. The waiting line, the broken
  // JSON and the `new` event must add no bubble.
  const bytes = new TextEncoder().encode(
    ': waiting\n\ndata: {"type":"segment","content":"在🌙"}\n\ndata: {broken\n\ndata: {"type":"new"}\n\n' +
      'data: {"type":"content","content":"晚安。好梦"}\n\ndata: {"type":"done"}',
  )
  for (let cut = 0; cut <= bytes.length; cut++) {
    const events: unknown[] = []
    const body = new ReadableStream<Uint8Array>({
      start(stream) {
        stream.enqueue(bytes.slice(0, cut))
        stream.enqueue(bytes.slice(cut))
        stream.close()
      },
    })
    await readDataLines(body, (event) => events.push(event))
    expect(bubblesOf(events)).toEqual(['在🌙', '晚安。', '好梦'])
  }
})

// Five sentences under the limit of 3 give groups of ceil(5 / 3) = 2, so 2, 2 and 1. Text made
// only of closing punctuation has no sentence to match and comes back whole.
test.each([
  ['一。二。三。四。五。', ['一。二。', '三。四。', '五。']],
  ['一\n\n二。三。四', ['一二。', '三。四']],
  ['……', ['……']],
  [' \n', []],
])('the rest %j is grouped evenly', (text, bubbles) => {
  expect(splitReplyIntoBubbles(text)).toEqual(bubbles)
})
