/*
 * Feeds `readDataLines` with streams of chosen byte pieces, then compares the events it passed on
 * and whether it met the end mark.
 */
import { expect, test } from 'vitest'
import { readDataLines } from './dataLines.ts'

const streamOf = (...parts: Uint8Array[]) =>
  new ReadableStream<Uint8Array>({
    start(controller) {
      for (const part of parts) controller.enqueue(part)
      controller.close()
    },
  })

async function read(...parts: Uint8Array[]) {
  const events: unknown[] = []
  const complete = await readDataLines(streamOf(...parts), (event) => events.push(event))
  return { events, complete }
}

const bytes = (text: string) => new TextEncoder().encode(text)

test('events are the same wherever the bytes are cut, also inside a character', async () => {
  const body = bytes(
    'data: {"type":"content","content":"晚安🌙"}\r\n\r\ndata: {"type":"end"}\n\ndata: [DONE]\n',
  )
  // Cuts at 0 and at the full length give one empty piece. Others fall inside the three bytes of 晚
  // or between \r and \n.
  for (let cut = 0; cut <= body.length; cut++) {
    expect(await read(body.slice(0, cut), body.slice(cut))).toEqual({
      events: [{ type: 'content', content: '晚安🌙' }, { type: 'end' }],
      complete: true,
    })
  }
})

test('a stream that breaks off keeps what came and says that the end is missing', async () => {
  // The last line has no line break, so it is taken only once the stream is done.
  expect(await read(bytes(': hello\ndata: {broken\ndata: {"type":"a"}'))).toEqual({
    events: [{ type: 'a' }],
    complete: false,
  })
})
