/*
 * Runs pageTitle over a table in which each row gives a path, a query, a change to the sample chat
 * and the title expected. The change is spread over the full chat record, so a row names only what
 * differs from it.
 */
import { expect, test } from 'vitest'
import type { ChatInfo } from '../stores/chatInfo.ts'
import { pageTitle } from './pages.ts'

const chat: ChatInfo = { name: '苏晚', slug: 'suwan', tools: {} }

// The row for '/policy/constructor' ends in a word that plain objects inherit as a property. It
// must still get the general policy title, as any policy path without a title of its own does.
test.each<[string, Record<string, string>, Partial<ChatInfo>, string]>([
  ['/chat/suwan', {}, {}, '苏晚'],
  ['/chat/suwan', {}, { name: '' }, '聊天'],
  ['/chat/suwan', {}, { typing: true }, '正在输入…'],
  ['/settings', {}, { typing: true }, '设置'], // Left while a reply was on its way
  ['/life', { full: '钱包' }, {}, '钱包'],
  ['/diary-letters', { tab: 'letters' }, {}, '信件'],
  ['/diary-letters', {}, {}, '日记'],
  ['/voice-square', { studio: '1' }, {}, '声音化妆间'],
  ['/policy/disclaimer', {}, {}, '免责声明与使用提示'],
  ['/policy/constructor', {}, {}, '协议与隐私'],
  ['/album/7', {}, {}, '相册'],
  ['/nowhere', {}, {}, 'vu'],
])('the title of %s %j is right while the last chat is %j', (path, query, change, title) => {
  expect(pageTitle({ path, query }, { ...chat, ...change })).toBe(title)
})
