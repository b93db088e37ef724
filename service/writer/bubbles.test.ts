/*
 * Checks that taking the reasoning out of a stream gives the same text wherever it is cut.
 */
import { expect, test } from 'vitest'
import { spokenPieces } from './bubbles.ts'

test('a call speaks no reasoning, however the reply is cut into pieces', () => {
  // `a<b` and `1<2<` hold a `<` that starts no tag, and the last thought is never closed.
  const reply = '在呢<think>a<b</think>，1<2<<think></think>。<think>没想完'
  for (let size = 1; size <= reply.length; size++) {
    const pieces = reply.match(new RegExp(`.{1,${size}}`, 'g')) ?? []
    expect(pieces.map(spokenPieces()).join('')).toBe('在呢，1<2<。')
  }
})
