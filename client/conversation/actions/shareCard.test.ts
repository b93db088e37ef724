import { expect, test } from 'vitest'
import { layOutBubbles } from './shareCard.ts'

test('long messages are cut and wrapped, and those that would reach the foot are left out', () => {
  const messages = Array.from({ length: 6 }, () => ({ role: 'user', content: `![](${'字'.repeat(200)})` }))
  const bubbles = layOutBubbles(messages, (line) => line.length * 30)
  expect(bubbles.map(({ y, height }) => [y, height])).toEqual([
    [240, 276],
    [542, 276],
  ])
  expect(bubbles[0]?.lines.join('')).toBe('字'.repeat(90))
})
