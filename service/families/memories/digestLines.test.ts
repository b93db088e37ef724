/*
 * Runs model answers of many shapes through `digestLines` and compares the whole array, so a
 * heading that slips through, a lost entry or a changed order fails its row.
 */
import { expect, test } from 'vitest'
import { digestLines } from './digestLines.ts'

// The refusal row comes out empty because its single line starts with neither a bullet nor 你,
// although 你 follows later in it.
test.each([
  ['a plain list', '- 你对芒果过敏\n- 你在学大提琴', ['你对芒果过敏', '你在学大提琴']],
  [
    'headings',
    '**关于你**\n- **你对芒果过敏**\n\n## 约定\n* **约定**\n* 我们约好周末看展',
    ['你对芒果过敏', '我们约好周末看展'],
  ],
  [
    'headings as entries',
    '- **关于你**\n  - 你对芒果过敏\n- 重要的人：\n  1. 你的表妹叫小雨',
    ['你对芒果过敏', '你的表妹叫小雨'],
  ],
  [
    'JSON in a fence',
    '好的：\n```json\n{"memories": ["你对芒果过敏", {"content": "你在学大提琴"}]}\n```',
    ['你对芒果过敏', '你在学大提琴'],
  ],
  [
    'thoughts in front',
    '思路：\n1. 先看用户说了什么\n2. 去掉寒暄\n\n最终结果：\n- 你对芒果过敏',
    ['你对芒果过敏'],
  ],
  ['another person', '1. 用户对芒果过敏\n2. 用户的生日是3月12日', ['你对芒果过敏', '你的生日是3月12日']],
  ['no dashes', '整理好了。\n你对芒果过敏。\n你在学大提琴。', ['你对芒果过敏。', '你在学大提琴。']],
  ['a label', '- **饮食**：你对芒果过敏', ['饮食：你对芒果过敏']],
  ['nothing', '无', []],
  ['nothing in a list', '- 无\n- 没有值得记住的内容', []],
  ['an empty list', '```json\n[]\n```', []],
  ['a refusal', '抱歉，我无法处理这段对话。你可以换个话题。', []],
])('%s', (_manner, answer, lines) => {
  expect(digestLines(answer)).toEqual(lines)
})
