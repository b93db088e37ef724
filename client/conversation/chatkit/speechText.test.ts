/*
 * Checks what is left to speak. Of nested brackets only the inner text goes; 41 characters are too
 * long for a stage direction.
 */
import { expect, test } from 'vitest'
import { cleanTtsText } from './speechText.ts'

test.each([
  ['（微笑）你好*摸摸头*……嗯😊。', '你好嗯。'],
  ['（一（二）三）', '一三'],
  [`（${'啊'.repeat(41)}）`, '啊'.repeat(41)],
  ['“晚安”  ~\n 早点睡', '晚安 早点睡'],
  ['😊…', ''],
  ['', ''],
])('%s is spoken as %s', (text, spoken) => {
  expect(cleanTtsText(text)).toBe(spoken)
})
