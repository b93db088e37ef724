/*
 * Checks which stored values each reader draws as CSS and which come out empty.
 */
import { expect, test } from 'vitest'
import { backgroundForms, chatBackgroundCss } from './chatBackground.ts'

// The same conic gradient is drawn in a private chat but not in a group chat, whose list of
// beginnings lacks it.
test.each([
  ['gradient-mint', 'skillChat', 'linear-gradient(135deg, #43e97b 0%, #38f9d7 100%)'],
  ['gradient-unknown', 'skillChat', ''],
  ['conic-gradient(red, blue)', 'privateChat', 'conic-gradient(red, blue)'],
  ['conic-gradient(red, blue)', 'groupChat', ''],
  ['linear-gradient(red, red), URL(https://a.cn/x)', 'groupChat', ''],
  ['/a.png),url(//b.cn', 'privateChat', 'url(/a.png%29,url%28//b.cn)'],
  ['javascript:alert(1)', 'skillChat', ''],
] as const)('%s is drawn in a %s as %j', (value, reader, drawn) => {
  expect(chatBackgroundCss(value, backgroundForms[reader])).toBe(drawn)
})
