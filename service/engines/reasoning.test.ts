/*
 * Runs the reasoning filter over answers that arrive in two pieces, and checks the text that comes
 * out as well as what the filter notes in the model's habits.
 */
import { expect, test } from 'vitest'
import { wholeText } from './chat.ts'
import type { Habits } from './habits.ts'
import { withoutReasoning } from './reasoning.ts'

async function* cutAt(text: string, cut: number) {
  yield text.slice(0, cut)
  yield text.slice(cut)
}

test.each([
  ['<think>先问好</think>\n晚安🌙', '晚安🌙', false],
  ['先问好，\n再问冷不冷。\n</think>\n\n晚安🌙', '晚安🌙', true],
  ['<thinking>先问好</thinking>\n\n晚安🌙', '晚安🌙', false],
  ['先问好</reasoning>晚安🌙', '晚安🌙', true],
  ['晚安🌙\n<三点见>', '晚安🌙\n<三点见>', false],
])('%j is answered as %j, wherever the stream is cut', async (text, answer, thinksUntagged) => {
  // Cut 0 and the last one give an empty piece, and one cut falls inside the surrogate pair of the
  // moon.
  for (let cut = 0; cut <= text.length; cut++) {
    // New for each cut, because the filter writes to it: a `false` left from an earlier run would
    // end the holding back.
    const habits: Habits = { refused: new Set() }
    const pieces: string[] = []
    for await (const piece of withoutReasoning(cutAt(text, cut), habits)) pieces.push(piece)
    expect(pieces.join('')).toBe(answer)
    expect(habits.thinksUntagged).toBe(thinksUntagged)
  }
})

test('once a model is known not to do this, its answers stream at once', async () => {
  const pieces = withoutReasoning(cutAt('晚安，好梦', 2), { refused: new Set(), thinksUntagged: false })
  expect((await pieces.next()).value).toBe('晚安')
  expect(await wholeText(pieces)).toBe('，好梦')
})
