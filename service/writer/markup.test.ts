/*
 * Checks that previewOf names media within one line, and that 50,000 unclosed openings in a row
 * don't slow it down.
 */
import { expect, test } from 'vitest'
import { previewOf } from './markup.ts'

test('pictures, songs and stickers are named in a preview', () => {
  const content = '看 ![img](/a.png)\n===\n[music:晚风|林屿|/a.mp3|/a.png][表情：抱抱][VOICE]'
  expect(previewOf(content, null)).toBe('看 [图片] [音乐] 晚风[抱抱]')
})

test.each(['[music:', '[music:a|', '![', '![](', '[表情：', ' '])(
  'a text of nothing but "%s" is read at once',
  (piece) => {
    const before = process.cpuUsage()
    previewOf(piece.repeat(50_000), null)
    // cpuUsage counts microseconds, so the limit is 200 ms of user time.
    expect(process.cpuUsage(before).user / 1000).toBeLessThan(200)
  },
)
