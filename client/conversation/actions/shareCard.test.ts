/*
 * Checks the layout of the shared card without a canvas: a made-up measure stands in for the font,
 * so places and line breaks can be worked out by hand.
 */
import { expect, test } from 'vitest'
import { layOutBubbles } from './shareCard.ts'

test('long messages are cut and wrapped, and those that would reach the foot are left out', () => {
  const messages = Array.from({ length: 6 }, () => ({
    role: 'assistant',
    content: `[](${'字'.repeat(200)})!`,
  }))
  // At 30 a character, 17 fit into 520, so 90 characters make six lines and a height of 276. The
  // third bubble would start at 844 and end at 1120, below 1040.
  const bubbles = layOutBubbles(messages, (line) => line.length * 30)
  expect(bubbles.map(({ y, height }) => [y, height])).toEqual([
    [240, 276],
    [542, 276],
  ])
  expect(bubbles[0]?.lines.join('')).toBe('字'.repeat(90))
})

test('the card shows what a person typed as typed, and names stickers and songs', () => {
  const typed = '<3 [重要](明天)! ![猫猫震惊](/api/market/stickers/download/cats/s1)'
  const bubbles = layOutBubbles(
    [
      { role: 'user', content: typed },
      { role: 'assistant', content: '听[music:夜航|半日|/tunes/a.mp3]' },
    ],
    () => 0,
  )
  expect(bubbles.flatMap(({ lines }) => lines)).toEqual(['<3 [重要](明天)! [猫猫震惊]', '听 🎵 夜航'])
})
